// Where the focus goes in a list whose rows come and go: "Show more" leads to the first new row, and a deleted row to the next one.

import { useEffect, useRef, type RefObject } from 'react'

export interface GrowingList {
  list: RefObject<HTMLUListElement | null>
  showMore: () => void
  /** The row with this number is about to go. */
  removing: (at: number) => void
}

export function useGrowingList(count: number, loadMore: () => void): GrowingList {
  const list = useRef<HTMLUListElement>(null)
  const nextRow = useRef(-1)
  useEffect(() => {
    const row = list.current?.children[nextRow.current]
    nextRow.current = -1
    // Whoever types by now goes on typing.
    if (!document.activeElement?.matches('input')) row?.querySelector('button')?.focus()
  }, [count])
  return {
    list,
    showMore: () => {
      nextRow.current = count
      loadMore()
    },
    removing: at => {
      nextRow.current = Math.min(at, count - 2)
    },
  }
}
