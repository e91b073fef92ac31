// Short messages in the corner about what the user did on a home screen. Each stays for some seconds, counted from when it is seen.

import { useEffect, useSyncExternalStore } from 'react'
import { Button } from '../../ui'
import './toasts.css'

const DISMISS_MS = 6_000

export interface Toast {
  tone: 'success' | 'error' | 'info'
  text: string
  action?: { label: string; run: () => void }
  /** The toast stays as long as this runs. */
  until?: Promise<unknown>
}

interface ShownToast extends Toast {
  id: number
}

let lastId = 0
let shown: readonly ShownToast[] = []
const timed = new Set<number>()
const listeners = new Set<() => void>()

export function showToast(toast: Toast): void {
  change([...shown, { ...toast, id: ++lastId }])
}

/** Stands once in the page's frame. */
export function Toasts({ isVisible }: { isVisible: boolean }) {
  const toasts = useSyncExternalStore(subscribe, readShown, readShown)
  return (
    <div className="toasts" role="status" hidden={!isVisible}>
      {isVisible && toasts.map(toast => <ToastBox key={toast.id} {...toast} />)}
    </div>
  )
}

function ToastBox({ id, tone, text, action, until }: ShownToast) {
  useEffect(() => {
    if (timed.has(id)) return
    timed.add(id)
    // The toast goes even when the user has left the home screen meanwhile.
    if (until) void until.finally(() => dismiss(id))
    else setTimeout(() => dismiss(id), DISMISS_MS)
  }, [id, until])
  const act = (): void => {
    dismiss(id)
    action?.run()
  }
  return (
    <div className="toast" data-tone={tone}>
      <span>{text}</span>
      {action && (
        <Button look="quiet" size="small" onClick={act}>
          {action.label}
        </Button>
      )}
    </div>
  )
}

function dismiss(id: number): void {
  timed.delete(id)
  change(shown.filter(toast => toast.id !== id))
}

function change(next: readonly ShownToast[]): void {
  shown = next
  for (const listener of listeners) listener()
}

function readShown(): readonly ShownToast[] {
  return shown
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
