import { useEffect, useRef, type RefObject } from 'react'

/**
 * The list has come in the place of what was opened from it, and the focus is nowhere: it goes to the row that was left, or to the first
 * when that has gone. `at`: nothing before the rows are there, and nothing when none was left.
 */
export function useFocusOnReturn(list: RefObject<HTMLUListElement | null>, at: number | undefined): void {
  const isDone = useRef(false)
  useEffect(() => {
    if (at === undefined || isDone.current) return
    isDone.current = true
    if (document.activeElement === document.body) list.current?.children[Math.max(0, at)]?.querySelector('button')?.focus()
  }, [list, at])
}
