import { defineConfig } from 'vitest/config'

// Test files of one worker share module state, which is what makes them fast: no test may leave any behind.
export default defineConfig({
  test: {
    include: ['**/*.test.ts', '**/*.test.tsx'],
    exclude: ['node_modules/**', 'build/**'],
    globalSetup: 'test/temporary-folder.ts',
    pool: 'threads',
    isolate: false,
    testTimeout: 30_000,
    // A busy machine takes its time; what is there at once waits for nothing.
    expect: { poll: { timeout: 10_000 } },
  },
})
