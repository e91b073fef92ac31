// Text that is already deleted under change tracking has nothing left to delete: Delete and Backspace go on behind it.

import { Plugin, TextSelection } from 'prosemirror-state'
import { isDeleted } from '../../model/live-text'

/** Before all other keys that delete: they and the browser find the cursor on the other side. */
export function passDeleted(isRecording: () => boolean): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(view, { key }) {
        const { selection, doc, tr } = view.state
        if (!/^(?:Delete|Backspace)$/.test(key) || !selection.empty || !isRecording()) return false
        const isForward = key === 'Delete'
        let $place = selection.$from
        for (;;) {
          const next = isForward ? $place.nodeAfter : $place.nodeBefore
          if (!next?.isInline || !isDeleted(next)) break
          $place = doc.resolve($place.pos + (isForward ? next.nodeSize : -next.nodeSize))
        }
        if ($place.pos !== selection.from) view.dispatch(tr.setSelection(TextSelection.create(doc, $place.pos)))
        return false
      },
    },
  })
}
