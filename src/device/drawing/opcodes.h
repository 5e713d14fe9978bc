// What a display order can ask for. The display package writes and rewrites orders, the interpreter draws
// them. "datum" marks a short order; for a long one the comment lists rotation, lengths, points and operands
// in their order. Operands are 32 bits wide unless a width is given.
#pragma once

#include <cstdint>

namespace kavit {

enum dsp_opcode_t : uint8_t {
  TRANSOP = 0x01,  // the 36-byte transformation block
  EXPTEXTOP = 0x02,
  NOEXPTEXTOP = 0x03,
  DECLUTTEROP = 0x04,  // height, 8-bit flag: smaller text shows as its box
  STEXTOP = 0x05,  // rotation; height; position; font (8 bits, 3 unused), font height, pitch, offset x, y,
                   // count (16 bits, 2 bytes unused), characters
  ISEGOP = 0x06,   // segments
  IASEGOP = 0x07,
  SHILITEOP = 0x08,
  EHILITEOP = 0x09,
  ENHILITEOP = 0x0A,
  DISHILITEOP = 0x0B,
  SPICKOP = 0x0C,  // pick mask
  EPICKOP = 0x0D,
  CLIPONOP = 0x0E,
  CLIPOFFOP = 0x0F,
  CLIPRECTOP = 0x10,  // x1, y1, x2, y2: 16 bits each in the 16-bit form
  VIEWOP = 0x11,      // viewport
  PADOP = 0x12,       // rotation; pad size, hole size; position; 16-bit pad type
  DRILLOP = 0x13,     // drill size; position; 16-bit plating
  ARCOP = 0x14,       // radius; centre, end. From the current point; mirrored is clockwise
  LINEOP = 0x15,      // points
  CIRCLEOP = 0x16,    // radius
  MOVEOP = 0x17,      // point
  POINTOP = 0x18,     // points
  SFILLOP = 0x19,     // first point of a filled shape
  RFILLOP = 0x1A,     // lower left, upper right
  WIDTHOP = 0x1B,     // width
  EFILLOP = 0x1C,
  STYPEOP = 0x1D,    // datum: 0 round, 1 square
  GRIDOP = 0x1E,     // from x, y, to x, y, origin x, y, step x, y
  NDCOP = 0x1F,      // offset x, y, 16-bit shift
  HWSTYLEOP = 0x20,  // style pattern
  LIMITSOP = 0x21,   // x1, y1, x2, y2
  WINDOWOP = 0x22,   // x1, y1, x2, y2
  COLOUROP = 0x23,   // datum: colour index
  MODEOP = 0x24,     // datum: a dsp_mode_t
  FLOODOP = 0x25,
  DELAYOP = 0x26,
  HTEXTOP = 0x27,    // rotation; height, pitch; position; 16-bit font, 16-bit count, characters
  DYNSAVEOP = 0x28,  // two corners: what follows is drawn into a stencil of this box
  PATTERNOP = 0x29,  // datum: 0 solid, 1 transparent, else a pattern
  COLSTYLEOFFOP = 0x2A,
  COLSTYLEONOP = 0x2B,
  SFONTOP = 0x2C,  // font (8 bits, 3 unused), height
  KFONTOP = 0x2D,  // 8-bit font
  TFONTOP = 0x2E,  // 8-bit font
  USEGOP = 0x2F,
  SSEGOP = 0x30,    // segment
  ASEGOP = 0x31,    // segment
  KSEGOP = 0x32,    // segment
  DELSEGOP = 0x33,  // segment, first label, second label
  SBOUNDOP = 0x34,  // four corners, anticlockwise from the lower left
  ABOUNDOP = 0x35,  // as SBOUNDOP
  KASEGOP = 0x36,
  ESEGOP = 0x37,
  SCHAROP = 0x38,  // font (8 bits, 1 unused), 16-bit character
  ECHAROP = 0x39,
  LABELOP = 0x3A,    // label
  SWSTYLEOP = 0x3B,  // repeat length (16 bits and 2 unused in the 16-bit form), style pattern
  PMASKOP = 0x3C,    // pick mask
  SEGHEREOP = 0x3D,  // segment
  CSEGOP = 0x3E,     // segment, the 36-byte transformation block
  KADSEGOP = 0x3F,
  VSEGOP = 0x40,
  NULLOP = 0x41,       // of any size; every reader skips it
  PICKCOLSOP = 0x42,   // lower left, upper right
  REALWIDTHOP = 0x43,  // datum: 1 on, 0 off
  IPSEGOP = 0x44,      // segment, pairs of labels
  CAUXSEGOP = 0x45,    // segment
  FCIRCLEOP = 0x46,    // radius
  SDYNSEGOP = 0x47,
  EDYNSEGOP = 0x48,
  ADDVIEWOP = 0x49,  // viewport
  DYNINITOP = 0x4A,
  DYNFIXOP = 0x4B,      // points
  DYNDEFOP = 0x4C,      // points
  DYNMOVOP = 0x4D,      // points
  DYNLINESOP = 0x4E,    // number of lines, update flag
  LEVELOP = 0x51,       // level
  DYNRESTOREOP = 0x52,  // paints through the stencil of DYNSAVEOP
  CLIPBOXOP = 0x54,     // x1, y1, x2, y2
  DYNBEGINOP = 0x55,    // defining and drawing point, twice; snap flag, follow flag
  DYNORTHRELOP = 0x56,  // pairs of 16-bit relations
  CFILLOP = 0x57,       // radius; centre
  EPADOP = 0x58,
  DELLABSOP = 0x59,  // segment, first label, second label
  ACHAROP = 0x5A,    // as SCHAROP
  MAPPADOP = 0x5B,   // 16-bit pad type, a name in 18 bytes
  PANOP = 0x5C,      // 16-bit direction
  SETPANOP = 0x5D,   // edge zone and step, in percent
  SAVEREGOP = 0x5E,  // lower left, upper right; 16-bit region
  RESTREGOP = 0x5F,  // position; 16-bit region
  MOVEREGOP = 0x60,  // lower left, upper right, destination
  COPYREGOP = 0x61,  // as MOVEREGOP
  KILLREGOP = 0x62,  // 16-bit region
  CHUNKSOP = 0x63,   // chunks
  SCHUNKOP = 0x64,   // chunk, x1, y1, x2, y2
  ECHUNKOP = 0x65,
  KCHUNKOP = 0x66,  // chunk
  KACHUNKSOP = 0x67,
  LLDWINOP = 0x68,       // x1, y1, x2, y2
  LLDNDCOP = 0x69,       // as NDCOP
  COLSTYLECAPOP = 0x6B,  // datum: 1 on, 0 off
  RANGECHECKOP = 0x6C,   // datum: 1 on, 0 off
  WINNDCOP = 0x6D,       // as NDCOP
  STEXTVECOP = 0x6E,     // four corners, clockwise from the lower left; text height
  ETEXTVECOP = 0x6F,
  FINGEROP = 0x70,       // two corners of one end, two of the other
  BULLETOP = 0x71,       // as FINGEROP; 16-bit flag: the first end is the round one
  CURSOROP = 0x72,       // position
  LAYEROP = 0x76,        // 8-bit layer
  LAYERPAIROP = 0x77,    // two 8-bit layers
  CLIPPEDRECTOP = 0x78,  // lower left, upper right
  LAYERUSAGEOP = 0x79,   // 16-bit usage, 8-bit layer
  DYNDEFPOSOP = 0x7A,    // position
  HWCLIPOP = 0x7B,       // as CLIPRECTOP
  SMASKOP = 0x7C,        // opens a drawing mask
  EMASKOP = 0x7D,        // paints through it
  MASKFILLOP = 0x7E,     // datum: 1 shapes are filled through a mask
  BITMAPOP = 0x80,       // position; bitmap, colour
  ICONOP = 0x81,         // position; icon
  HILITERECTOP = 0x82,   // lower left, upper right
  SEGMODELOP = 0x83,     // model
  CLOSEVIEWOP = 0x84,    // viewport
  RASTEROP = 0x85,       // datum: 1 copy, 2 exclusive or
  PICKTHROUGHOP = 0x86,  // datum
  FASTWINDOWOP = 0x87,   // as WINDOWOP
  PATBGCOLOP = 0x88,     // datum: colour index
  CLIPLINEOP = 0x89,     // two points; 1 set, 0 clear
};

// The data of MODEOP: the first three choose the planes, the others what is done in them.
enum dsp_mode_t : int16_t {
  modeFG = 1,
  modeBG = 2,
  modeBoth = 3,
  modeUndraw = 4,
  modeUpperPlanes = 5,
  modeDraw = 8,
  modeBGtoFG = 13,
  modeFGtoBG = 14,
};

}  // namespace kavit
