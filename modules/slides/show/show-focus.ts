// Who has the keys during a show. What they do stands in `show.ts`.

import { useEffect, type RefObject } from 'react'

/** The show has the keys from its beginning on, also when what had them goes away, as the button does that begins a film. */
export function useShowFocus(root: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const show = root.current!
    show.focus()
    const onKeyDown = (event: KeyboardEvent): void => {
      if (event.target !== document.body) return
      event.preventDefault()
      event.stopImmediatePropagation()
      show.focus()
      show.dispatchEvent(new KeyboardEvent('keydown', event))
    }
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [root])
}
