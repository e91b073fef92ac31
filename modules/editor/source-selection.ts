// How source texts show what is selected, and their cursor.

import type { Extension } from '@codemirror/state'
import { EditorView, ViewPlugin, drawSelection, type PluginValue } from '@codemirror/view'

const BLINK_MS = 600

export function sourceSelection(): Extension {
  return [
    // The cursor's own way to blink is an animation, for which the browser draws sixty frames a second.
    drawSelection({ cursorBlinkRate: 0 }),
    ViewPlugin.define(blinkingCursor),
    EditorView.theme({
      '.cm-cursor': { borderInlineStartColor: 'var(--color-text)' },
      '&[data-blinks] > .cm-scroller > .cm-cursorLayer': { visibility: 'hidden' },
      '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
        background: 'light-dark(#bfd6f5, #34567f)',
      },
    }),
  ]
}

/** The cursor is always seen while it moves. */
function blinkingCursor(view: EditorView): PluginValue {
  let timer: ReturnType<typeof setInterval> | undefined
  const begin = (): void => {
    clearInterval(timer)
    view.dom.removeAttribute('data-blinks')
    timer = view.hasFocus ? setInterval(() => view.dom.toggleAttribute('data-blinks'), BLINK_MS) : undefined
  }
  begin()
  return {
    update: ({ docChanged, selectionSet, focusChanged }) => {
      if (docChanged || selectionSet || focusChanged) begin()
    },
    destroy: () => clearInterval(timer),
  }
}
