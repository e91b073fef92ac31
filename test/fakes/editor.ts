// An editor's host that keeps what the shell asked of it. Tests say which documents are unsaved and what the user answers.

import type { EditorModule } from '../../common'
import type { DocumentStart, EditorHost } from '../../main/shell'
import type { View } from '../../runtime/types'
import type { FakePage } from './runtime'

export interface FakeEditor extends EditorHost {
  /** Views with unsaved changes. */
  readonly unsaved: Set<View>
  /** What the user answers to the next close questions; consent when none is left. */
  readonly answers: (boolean | Promise<boolean>)[]
  /** Views whose question was asked, in order. */
  readonly asked: View[]
  readonly opened: { view: FakePage; document: DocumentStart }[]
  readonly renamed: { view: View; oldPath: string; newPath: string }[]
  readonly gone: View[]
}

export function fakeEditor(kind: EditorModule, parts: Partial<EditorHost> = {}): FakeEditor {
  const editor: FakeEditor = {
    kind,
    unsaved: new Set(),
    answers: [],
    asked: [],
    opened: [],
    renamed: [],
    gone: [],
    page: () => ({ kind, folder: `pages/${kind}`, bridge: `bridge/${kind}.js`, channels: [] }),
    openView(window, document) {
      const view = window.addView(editor.page()) as FakePage
      editor.opened.push({ view, document })
      return view
    },
    isUnsaved: view => editor.unsaved.has(view),
    askBeforeClose: async view => {
      editor.asked.push(view)
      return editor.answers.shift() ?? true
    },
    fileRenamed: (view, oldPath, newPath) => void editor.renamed.push({ view, oldPath, newPath }),
    menu: () => [{ label: `File of ${kind}` }],
    teardown: view => void editor.gone.push(view),
    ...parts,
  }
  return editor
}
