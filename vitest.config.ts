import { join } from 'node:path'
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'
import { withFonts } from './test/fonts.mjs'

const EVERYWHERE: TestProjectInlineConfiguration['test'] = {
  pool: 'threads',
  // Test files of one worker share module state, which is what makes them fast: no test may leave any behind.
  isolate: false,
  env: withFonts('usual'),
  alias: { '@napi-rs/canvas': join(import.meta.dirname, 'test/fakes/canvas.ts') },
  setupFiles: 'test/as-new.ts',
}

const WITH_PROGRAM: TestProjectInlineConfiguration['test'] = {
  ...EVERYWHERE,
  globalSetup: 'test/built-program.ts',
  sequence: { groupOrder: 2 },
  maxWorkers: '50%',
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 60_000 } },
}

// First the parts by themselves, on all cores; then the whole program in its browser, which needs some for itself. Limits of time are
// for what never ends: a busy machine takes its time, and what is there at once waits for nothing.
export default defineConfig({
  test: {
    globalSetup: ['test/temporary-folder.ts', 'test/fonts.mjs', 'test/built-workers.ts'],
    projects: [
      {
        test: {
          ...EVERYWHERE,
          name: 'parts',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['node_modules/**', 'build/**', 'test/{e2e,runtime}/**'],
          sequence: { groupOrder: 1 },
          testTimeout: 300_000,
          hookTimeout: 300_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
      {
        test: { ...WITH_PROGRAM, name: 'program', include: ['test/{e2e,runtime}/**/*.test.ts'] },
      },
      {
        // What is measured and painted, on a system with a single font.
        test: {
          ...WITH_PROGRAM,
          name: 'bare fonts',
          include: ['test/e2e/slides-editor.test.ts', 'test/corpus/docs-pages.test.ts', 'main/pdf/edit/edit-content.test.ts'],
          env: withFonts('bare'),
        },
      },
    ],
  },
})
