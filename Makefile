# The commands of the README, and what the developers use besides.
.PHONY: run browser games install uninstall build test sanitize bench packages test-packages

PREFIX ?= $(if $(filter 0,$(shell id -u)),/usr/local,$(HOME)/.local)
BIN = out/default/bin
# The preset of the tests; "quick" builds sooner.
PRESET ?= default

# The mail programs on a sample installation, with a provider of their own.
run: out/default/build.ninja
	@cmake --build --preset default --target larkmoor duvariv mail_provider sample_installation
	@samples/run $(BIN) out/sample

# QuorView on a few servers of its own; they end with it.
browser: out/default/build.ninja
	@cmake --build --preset default --target quorview sample_servers
	@$(BIN)/sample_servers $(BIN)/quorview

# Two games clients, with a service of their own.
games: out/default/build.ninja
	@cmake --build --preset default --target tstool games_service sample_game
	@samples/games $(BIN) out/games

install: out/default/build.ninja
	@cmake --build --preset default --target shipped
	@cmake --install out/default --prefix "$(PREFIX)" >/dev/null
	@! command -v update-desktop-database >/dev/null || update-desktop-database "$(PREFIX)/share/applications"
	@echo "The programs are in $(PREFIX)/bin."

uninstall:
	@scripts/uninstall "$(PREFIX)"

# Running the programs needs none of the tests' packages.
out/default/build.ninja: | packages
	@cmake --preset default -DBUILD_TESTING=OFF >/dev/null

build: test-packages
	@cmake --preset $(PRESET) -DBUILD_TESTING=ON >/dev/null
	@cmake --build --preset $(PRESET)

test: test-packages
	@scripts/check-layers
	@scripts/check-format
	@$(MAKE) --no-print-directory build
	@ctest --preset $(PRESET) -j$$(nproc)

sanitize: test-packages
	@cmake --preset sanitize >/dev/null
	@cmake --build --preset sanitize
	@ctest --preset sanitize -j$$(nproc)

# The tables of BENCHMARKS.md. Programs to compare with are installed if that is possible.
bench: build
	-@scripts/install-packages nmh notmuch sqlite3
	@echo; echo "## Without windows"; echo
	@$(BIN)/benchmarks
	@echo; echo "## With windows"; echo
	@QT_QPA_PLATFORM=offscreen $(BIN)/window_benchmarks
	@echo; echo "## Games"; echo
	@QT_QPA_PLATFORM=offscreen $(BIN)/games_benchmarks

packages:
	@scripts/install-packages

test-packages:
	@scripts/install-packages --tests
	@scripts/test-servers unpack >/dev/null
