// Modules of the tests that need the code of pages, whose texts are gathered only when a page is built.

import { createServer } from 'vite'
import { setup as buildWorkers } from '../../test/built-workers'
import { ROOT } from '../prepare.mjs'

export interface LoadedPages<Module> {
  module: Module
  close: () => Promise<void>
}

/** `path` begins at the root of the repository. */
export async function loadPageModule<Module>(path: string): Promise<LoadedPages<Module>> {
  const removeWorkers = await buildWorkers()
  const server = { middlewareMode: true, watch: null, hmr: false, ws: false as const }
  const vite = await createServer({ root: ROOT, configFile: false, logLevel: 'error', appType: 'custom', server })
  const close = async (): Promise<void> => {
    await vite.close()
    removeWorkers()
  }
  return { module: (await vite.ssrLoadModule(path)) as Module, close }
}
