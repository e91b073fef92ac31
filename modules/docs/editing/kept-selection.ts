// Some commands wait for what they put in, such as a picture that is read. The user goes on meanwhile, so the selection that they were
// given for is kept, and moves with the text.

import { EditorState, Plugin, PluginKey, type Command, type SelectionBookmark } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

type Kept = ReadonlyMap<symbol, SelectionBookmark>

interface Change {
  name: symbol
  /** Missing when it is not needed any more. */
  selection?: SelectionBookmark
}

const key = new PluginKey<Kept>('kept-selections')

export function keptSelections(): Plugin<Kept> {
  return new Plugin<Kept>({
    key,
    state: {
      init: () => new Map(),
      apply: (tr, before) => {
        const change = tr.getMeta(key) as Change | undefined
        if (!change && before.size === 0) return before
        const kept = new Map([...before].map(([name, selection]) => [name, selection.map(tr.mapping)]))
        if (change?.selection) kept.set(change.name, change.selection)
        else if (change) kept.delete(change.name)
        return kept
      },
    },
  })
}

/** Runs the command that `prepare` answers as if nothing else had been selected since. */
export async function runWhereAsked(
  view: Pick<EditorView, 'state' | 'dispatch' | 'isDestroyed'>,
  prepare: () => Promise<Command | undefined>,
  run: (command: Command) => void,
): Promise<void> {
  const name = Symbol('selection')
  const change = (selection?: SelectionBookmark): void => view.dispatch(view.state.tr.setMeta(key, { name, selection } satisfies Change))
  change(view.state.selection.getBookmark())
  try {
    const command = await prepare()
    if (command && !view.isDestroyed) run(atSelection(name, command))
  } finally {
    if (!view.isDestroyed) change()
  }
}

function atSelection(name: symbol, command: Command): Command {
  return (state, dispatch, view) => {
    const asked = key.getState(state)!.get(name)!.resolve(state.doc)
    if (asked.eq(state.selection)) return command(state, dispatch, view)
    // The user stays where he is by now.
    return command(
      EditorState.create({ doc: state.doc, selection: asked }),
      dispatch && (tr => dispatch(tr.setSelection(state.selection.map(tr.doc, tr.mapping)))),
      view,
    )
  }
}
