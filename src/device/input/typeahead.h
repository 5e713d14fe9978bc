// All input reaches the framework as bytes in one ring, which the message pump fills. Beside it stand three
// queues for events that come from the program itself; "\033x\n" in the ring says that one of them waits.
#pragma once

#include <cstddef>
#include <initializer_list>
#include <string>
#include <string_view>

namespace kavit {

constexpr char ESCAPE = '\033';

// An overrun of the ring is a failure_t.
void vddPushInput(std::string_view text);
// An escape, the letter, each number after a blank, and a line feed.
void vddPushItem(char letter, std::initializer_list<int> numbers = {});
// The next byte, 1 to 255, or -1. It does not run the pump.
int vddGetInputChar();
void vddUngetInputChar(int character);
// Up to `most` bytes of what is in the ring.
std::string vddReadInput(size_t most);
// As vddGetInputChar, but an empty ring runs the pump; with `wait` until there is a byte.
int vddgetc(bool wait);

// Handles the messages that wait; with `wait` it first sleeps until there is one. While nobody reads and the
// ring is nearly full the messages stay where they are, except for the keys that interrupt and quit.
void winPumpMessages(bool wait);

// Taken in this order: priority events, range events from the highest priority down, external events. Only a
// priority event puts its marker into the ring at once; for the others a read that would have to wait does.
// Of these no more than 63 wait: the next is reported and lost.
void dpxNotifyPriorityEvent(int type, int value);
void dpxNotifyRangeEvent(int type, int value, int priority);
void dpxNotifyEvent(int type, int value);
// False, with both values 0, when no event waits.
bool dpxGetEvent(int& type, int& value);
bool dpxPeekEvent(int& type, int& value);
// Off, a read waits for the user although range or external events wait.
void vddSetIdleEscape(bool on);

namespace device {

// Whether a message may be handled now without the danger of an overrun.
bool hasRoomForMessage();
// What is in the ring, without taking it.
std::string pendingInput();
void resetTypeahead();

}  // namespace device

}  // namespace kavit
