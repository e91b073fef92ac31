// The real shell over a desktop in memory. Editors that are not given are played.

import { KnownFiles } from '../../main/files'
import { ProjectStore } from '../../main/projects'
import { Shell, type EditorEntries } from '../../main/shell'
import { fakeEditor } from './editor'
import type { FakeRuntime } from './runtime'

type Projects = ConstructorParameters<typeof Shell>[0]['projects']

export async function startShell(
  runtime: FakeRuntime,
  editors: Partial<EditorEntries>,
  projects: Projects = new ProjectStore(runtime.program.folders.userData),
): Promise<Shell> {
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
