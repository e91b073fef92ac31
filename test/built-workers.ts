// The program's threads are built once for a test run: started from its source, each would need the translator first, which takes longer
// than most of their work.

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { buildForNode, workersBelow } from '../tools/bundle'
import { ROOT } from '../tools/prepare.mjs'

/** From here they find the packages that they do not carry in themselves. */
const CACHE = join(ROOT, 'node_modules/.cache')

/** Without a project, for checks that run no tests. */
export async function setup(project?: TestProject): Promise<() => void> {
  mkdirSync(CACHE, { recursive: true })
  const folder = mkdtempSync(join(CACHE, 'workers-'))
  const build = (): Promise<void> => buildForNode({ ...workersBelow('main'), ...workersBelow('test/fakes') }, folder)
  await build()
  process.env.BUILT_WORKERS = folder
  project?.onTestsRerun(build)
  return () => rmSync(folder, { recursive: true, force: true })
}
