// What a control shows of the editor. It is drawn again only when that has changed, not at every key.

import { useRef, useSyncExternalStore } from 'react'
import type { DocsEditor, EditorSnapshot } from '../editing/editor'

export function useEditorValue<Value extends object>(editor: DocsEditor, select: (snapshot: EditorSnapshot) => Value): Value {
  const last = useRef<{ snapshot: EditorSnapshot; value: Value } | undefined>(undefined)
  return useSyncExternalStore(
    listener => editor.subscribe(listener),
    () => {
      const { snapshot } = editor
      if (last.current?.snapshot === snapshot) return last.current.value
      const value = select(snapshot)
      const known = last.current && isSame(last.current.value, value) ? last.current.value : value
      last.current = { snapshot, value: known }
      return known
    },
  )
}

function isSame(a: object, b: object): boolean {
  const [left, right] = [Object.entries(a), Object.entries(b)]
  return left.length === right.length && left.every(([key, value]) => Object.is(value, (b as Record<string, unknown>)[key]))
}
