import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'

const EVERYWHERE: TestProjectInlineConfiguration['test'] = {
  pool: 'threads',
  // Test files of one worker share module state, which is what makes them fast: no test may leave any behind.
  isolate: false,
}

// First the parts by themselves, on all cores; then the whole program in its browser, which needs some for itself. Limits of time are
// for what never ends: a busy machine takes its time, and what is there at once waits for nothing.
export default defineConfig({
  test: {
    globalSetup: ['test/temporary-folder.ts', 'test/built-workers.ts'],
    projects: [
      {
        test: {
          ...EVERYWHERE,
          name: 'parts',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['node_modules/**', 'build/**', 'test/{e2e,runtime}/**'],
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      {
        test: {
          ...EVERYWHERE,
          name: 'program',
          include: ['test/{e2e,runtime}/**/*.test.ts'],
          globalSetup: 'test/built-program.ts',
          sequence: { groupOrder: 2 },
          maxWorkers: '50%',
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
    ],
  },
})
