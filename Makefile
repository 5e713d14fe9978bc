# The front door: everything that a newcomer needs, from a bare Debian 12 on.
BUILD      := build
WERROR     := OFF
PRECOMPILE := ON
GROUPS     := ON
ROOM       :=
PREFIX     := /usr/local

PACKAGES := cmake g++ ninja-build python3 libgtest-dev libbenchmark-dev libx11-dev libxext-dev xvfb xdotool
SUDO     := $(if $(filter-out 0,$(shell id -u)),sudo)
CCACHE   := $(if $(shell command -v ccache),-DCMAKE_CXX_COMPILER_LAUNCHER=ccache)

# Lets ccache work with precompiled headers.
export CCACHE_SLOPPINESS := pch_defines,time_macros

.PHONY: route edit install test bench clean packages configure

# Routes the example board, cuts its corners and draws it. Builds the router alone, in half the time of kavit.
BOARD := $(BUILD)/greenhouse
route: configure
	@cmake --build $(BUILD) --target route
	@rm -f $(BOARD).sta
	@$(BUILD)/bin/route examples/route.rcf examples/greenhouse.rif $(BOARD).rif $(BOARD).sta
	@$(BUILD)/bin/route examples/mitre.rcf $(BOARD).rif $(BOARD).rif $(BOARD).sta
	@examples/draw.py $(BOARD).rif $(BOARD).svg
	@examples/summary.py $(BOARD).sta
	@echo "Result       $(BOARD).rif"
	@echo "Picture      $(BOARD).svg (for any browser)"

# Opens a copy of the example board in the editor. What is saved there is found again the next time.
edit: configure
	@cmake --build $(BUILD) --target kavit
	@test -f $(BUILD)/example.rif || cp examples/greenhouse.rif $(BUILD)/example.rif
	@$(BUILD)/bin/kavit $(BUILD)/example

# The programs find their data beside themselves, so they stay together and bin/ gets links to them.
PROGRAMS  := kavit bulkrun costing launcher
INSTALLED := $(DESTDIR)$(PREFIX)/lib/kavit
LINKS     := $(DESTDIR)$(PREFIX)/bin
# Everybody may use them, whatever umask the installing user has.
install: configure
	@cmake --build $(BUILD) --target $(PROGRAMS)
	@umask 022; set -e; \
	mkdir -p "$(INSTALLED)/USER" "$(LINKS)"; \
	install $(addprefix $(BUILD)/bin/,$(PROGRAMS)) "$(INSTALLED)"; \
	cp -RL $(BUILD)/bin/resource $(BUILD)/bin/help "$(INSTALLED)"; \
	test -f "$(INSTALLED)/USER/defaults.rtr" || cp $(BUILD)/bin/USER/defaults.rtr "$(INSTALLED)/USER"; \
	chmod -R a+rX "$(INSTALLED)"; \
	ln -sf $(addprefix ../lib/kavit/,$(PROGRAMS)) "$(LINKS)"

# With ROOM=router, say: only that room's tests, and its files are compiled one by one, which suits work on it.
test: configure
ifeq ($(ROOM),)
	@cmake --build $(BUILD)
	@ctest --test-dir $(BUILD) --parallel $$(nproc) --output-on-failure
else
	@cmake --build $(BUILD) --target test_$(ROOM)
	@$(BUILD)/bin/test_$(ROOM) --gtest_brief=1
endif

# With BOARDS=folder: routes every design of that folder and prints a table. Without: builds and runs every
# benchmark, one after another.
bench: configure
ifdef BOARDS
	@cmake --build $(BUILD) --target kavit
	@bench/route_boards.py $(BUILD)/bin/kavit "$(BOARDS)"
else
	@set -e; for source in $(wildcard bench/*.cpp); do \
	  name=bench_$$(basename $$source .cpp); \
	  cmake --build $(BUILD) --target $$name; $(BUILD)/bin/$$name; \
	done
endif

clean:
	rm -rf $(BUILD) $(BUILD)-sanitized

configure: packages
	@cmake -S . -B $(BUILD) -G Ninja -DKAVIT_WERROR=$(WERROR) -DKAVIT_PRECOMPILE=$(PRECOMPILE) \
	  -DKAVIT_GROUPS=$(GROUPS) -DKAVIT_ROOM=$(ROOM) $(CCACHE) > /dev/null

# On other systems than Debian the packages are up to the user.
packages:
	@command -v dpkg-query > /dev/null || exit 0; \
	missing=$$(for package in $(PACKAGES); do \
	  dpkg-query -W -f '$${Status}' $$package 2> /dev/null | grep -q ' installed$$' || echo $$package; done); \
	if [ -n "$$missing" ]; then \
	  echo "Installing" $$missing; \
	  $(SUDO) apt-get update -q && \
	  $(SUDO) env DEBIAN_FRONTEND=noninteractive apt-get install -q -y --no-install-recommends $$missing; \
	fi
