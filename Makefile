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

.PHONY: route edit install uninstall test bench clean packages configure programs

# Routes the example board, cuts its corners and draws it.
BOARD := $(BUILD)/greenhouse
route: configure
	@cmake --build "$(BUILD)" --target kavit
	@rm -f "$(BOARD).sta"
	@"$(BUILD)/bin/kavit" -rcf examples/route.rcf examples/greenhouse.rif "$(BOARD).rif" "$(BOARD).sta"
	@"$(BUILD)/bin/kavit" -rcf examples/mitre.rcf "$(BOARD).rif" "$(BOARD).rif" "$(BOARD).sta"
	@examples/draw.py "$(BOARD).rif" "$(BOARD).svg"
	@examples/summary.py "$(BOARD).sta"
	@echo "Result       $(BOARD).rif"
	@echo "Picture      $(BOARD).svg (for any browser)"

# Opens a copy of the example board in the editor. What is saved there is found again the next time.
edit: configure
	@cmake --build "$(BUILD)" --target kavit
	@test -f "$(BUILD)/example.rif" || cp examples/greenhouse.rif "$(BUILD)/example.rif"
	@"$(BUILD)/bin/kavit" "$(BUILD)/example"

# The programs find their data beside themselves, so they stay together and bin/ gets links to them.
PROGRAMS  := kavit bulkrun costing launcher
INSTALLED := $(DESTDIR)$(PREFIX)/lib/kavit
LINKS     := $(DESTDIR)$(PREFIX)/bin
DEFAULTS  := USER/defaults.rtr
programs: configure
	@cmake --build "$(BUILD)" --target $(PROGRAMS)

# Root builds as the owner of the build folder, who could not replace files of root's later.
# Everybody may use what is installed, whatever umask the installing user has.
install: packages
	@set -e; \
	owner=$$(stat -c %U "$(BUILD)" 2> /dev/null || stat -c %U .); \
	if [ $$(id -u) = 0 ] && [ "$$owner" != root ] && id "$$owner" > /dev/null 2>&1; then \
	  runuser -u "$$owner" -- env HOME="$$(getent passwd "$$owner" | cut -d: -f6)" $(MAKE) --no-print-directory programs; \
	else $(MAKE) --no-print-directory programs; fi; \
	umask 022; \
	mkdir -p "$(INSTALLED)/USER" "$(LINKS)"; \
	for program in $(PROGRAMS); do install "$(BUILD)/bin/$$program" "$(INSTALLED)"; done; \
	cp -RL "$(BUILD)/bin/resource" "$(BUILD)/bin/help" "$(INSTALLED)"; \
	test -f "$(INSTALLED)/$(DEFAULTS)" || cp "$(BUILD)/bin/$(DEFAULTS)" "$(INSTALLED)/USER"; \
	chmod -R a+rX "$(INSTALLED)"; \
	ln -sf $(addprefix ../lib/kavit/,$(PROGRAMS)) "$(LINKS)"

# A strategy for every start of bulkrun that somebody wrote stays.
uninstall:
	@set -e; \
	for program in $(PROGRAMS); do rm -f "$(LINKS)/$$program" "$(INSTALLED)/$$program"; done; \
	rm -rf "$(INSTALLED)/resource" "$(INSTALLED)/help"; \
	if cmp -s "resource/bulkrun/$(DEFAULTS)" "$(INSTALLED)/$(DEFAULTS)"; then rm "$(INSTALLED)/$(DEFAULTS)"; fi; \
	for folder in "$(INSTALLED)/USER" "$(INSTALLED)"; do \
	  test ! -d "$$folder" || rmdir --ignore-fail-on-non-empty "$$folder"; \
	done

# With ROOM=router, say: only that room's tests, and its files are compiled one by one, which suits work on it.
test: configure
ifeq ($(ROOM),)
	@cmake --build "$(BUILD)"
	@ctest --test-dir "$(BUILD)" --parallel $$(nproc) --output-on-failure
else
	@cmake --build "$(BUILD)" --target test_$(ROOM)
	@"$(BUILD)/bin/test_$(ROOM)" --gtest_brief=1
endif

# With BOARDS=folder: routes every design of that folder and prints a table. Without: builds and runs every
# benchmark, one after another.
bench: configure
ifdef BOARDS
	@cmake --build "$(BUILD)" --target kavit
	@bench/route_boards.py "$(BUILD)/bin/kavit" "$(BOARDS)"
else
	@set -e; for source in $(wildcard bench/*.cpp); do \
	  name=bench_$$(basename $$source .cpp); \
	  cmake --build "$(BUILD)" --target $$name; "$(BUILD)/bin/$$name"; \
	done
endif

clean:
	rm -rf "$(BUILD)" "$(BUILD)-sanitized"

configure: packages
	@mkdir -p "$(BUILD)" 2> /dev/null && test -w "$(BUILD)" || { \
	  echo 'Cannot write to the folder "$(BUILD)". Name another one: make $(MAKECMDGOALS) BUILD=folder' >&2; exit 1; }
	@cmake -S . -B "$(BUILD)" -G Ninja -DKAVIT_WERROR=$(WERROR) -DKAVIT_PRECOMPILE=$(PRECOMPILE) \
	  -DKAVIT_GROUPS=$(GROUPS) -DKAVIT_ROOM=$(ROOM) $(CCACHE) > /dev/null

# On other systems than Debian the packages are up to the user.
INSTALLER := apt-get install --no-install-recommends
packages:
	@command -v dpkg-query > /dev/null || exit 0; \
	missing=$$(for package in $(PACKAGES); do \
	  dpkg-query -W -f '$${Status}' $$package 2> /dev/null | grep -q ' installed$$' || echo $$package; done); \
	if [ -n "$$missing" ]; then \
	  echo "Installing" $$missing; \
	  $(SUDO) apt-get update -q && $(SUDO) env DEBIAN_FRONTEND=noninteractive $(INSTALLER) -q -y $$missing || { \
	    echo "Ask an administrator for this, then try again:" $(INSTALLER) $$missing >&2; exit 1; }; \
	fi
