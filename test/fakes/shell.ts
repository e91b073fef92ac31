// The real shell over a desktop in memory. Editors that are not given are played.

import { KnownFiles } from '../../main/files'
import { Shell, type EditorEntries } from '../../main/shell'
import { fakeEditor } from './editor'
import type { FakeRuntime } from './runtime'

type ShellParts = ConstructorParameters<typeof Shell>[0]

const NO_PROJECTS: ShellParts['projects'] = {
  fileWillBeRenamed: () => undefined,
  fileRenamed: () => undefined,
  moveFileToProject: () => undefined,
  documentBegun: () => undefined,
  documentSaved: () => undefined,
  documentGivenUp: () => undefined,
}

export async function startShell(runtime: FakeRuntime, editors: Partial<EditorEntries>, projects = NO_PROJECTS): Promise<Shell> {
  const shell = new Shell({
    runtime,
    files: new KnownFiles(),
    editors: {
      docs: async () => fakeEditor('docs'),
      sheets: async () => fakeEditor('sheets'),
      slides: async () => fakeEditor('slides'),
      markdown: async () => fakeEditor('markdown'),
      pdf: async () => fakeEditor('pdf'),
      ...editors,
    },
    projects,
    tables: [],
  })
  await shell.createShellWindow()
  return shell
}
