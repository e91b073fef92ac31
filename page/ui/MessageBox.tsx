// The plain message box: any code of a page tells the user of a failure, the box at the page's root shows one after the other.

import { useSyncExternalStore } from 'react'
import { brandProductName, getUiLang } from '../../common'
import { Button } from './Button'
import { Dialog } from './Dialog'

let waiting: readonly string[] = []
const listeners = new Set<() => void>()

export function showMessage(text: string): void {
  change([...waiting, text])
}

/** Stands once in every page. */
export function MessageBox() {
  const [text] = useSyncExternalStore(subscribe, readWaiting, readWaiting)
  if (text === undefined) return null
  const close = (): void => change(waiting.slice(1))
  return (
    <Dialog
      title={brandProductName(getUiLang())}
      onClose={close}
      actions={
        <Button look="primary" onClick={close}>
          OK
        </Button>
      }
    >
      {text}
    </Dialog>
  )
}

function change(next: readonly string[]): void {
  waiting = next
  for (const listener of listeners) listener()
}

function readWaiting(): readonly string[] {
  return waiting
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
