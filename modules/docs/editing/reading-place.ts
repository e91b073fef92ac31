// How far the proofreader has read. The user writes on meanwhile, so the place moves with the text.

import { Plugin, PluginKey, type EditorState } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

const key = new PluginKey<number>('reading-place')

export function readingPlace(): Plugin<number> {
  return new Plugin<number>({
    key,
    state: {
      init: () => 0,
      apply: (tr, place) => (tr.getMeta(key) as number | undefined) ?? tr.mapping.map(place, -1),
    },
  })
}

export function placeOfReading(state: EditorState): number {
  return key.getState(state)!
}

export function readFrom({ state, dispatch }: Pick<EditorView, 'state' | 'dispatch'>, place: number): void {
  dispatch(state.tr.setMeta(key, place))
}
