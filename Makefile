# The two commands of the README, and what the developers use besides.
.PHONY: run test build sanitize bench packages

# QuorView on a few servers of its own; they end with it.
run: packages
	@cmake --preset default >/dev/null
	@cmake --build --preset default --target quorview sample_servers
	@out/default/bin/sample_servers out/default/bin/quorview

build: packages
	@cmake --preset default >/dev/null
	@cmake --build --preset default

test: build
	@cmake --preset sanitize >/dev/null
	@cmake --build --preset sanitize
	@ctest --preset sanitize -j$$(nproc)
	@ctest --preset default -j$$(nproc)

bench: build
	@out/default/bin/benchmarks
	@QT_QPA_PLATFORM=offscreen out/default/bin/window_benchmarks

packages:
	@scripts/install-packages
