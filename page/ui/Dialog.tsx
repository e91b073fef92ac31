// Modal dialogs, shown while rendered: a general one, and one that asks before something is done.

import { Dialog as Parts } from '@base-ui/react/dialog'
import { useRef, type ReactNode, type RefObject } from 'react'
import { Button } from './Button'
import './dialog.css'

export interface DialogProps {
  title: string
  /** Escape, a press beside the dialog, or its own buttons. */
  onClose: () => void
  /** The row of buttons at the foot. */
  actions?: ReactNode
  size?: 'normal' | 'large'
  /** What has the focus first; else the first control. */
  initialFocus?: RefObject<HTMLElement | null>
  children?: ReactNode
}

export function Dialog({ title, onClose, actions, size = 'normal', initialFocus, children }: DialogProps) {
  return (
    <Parts.Root open onOpenChange={isOpen => !isOpen && onClose()}>
      <Parts.Portal>
        <Parts.Backdrop className="ui-backdrop" />
        <Parts.Popup className="ui-dialog" data-size={size} initialFocus={initialFocus}>
          <Parts.Title className="ui-dialog-title">{title}</Parts.Title>
          {children && <div className="ui-dialog-body">{children}</div>}
          {actions && <div className="ui-dialog-actions">{actions}</div>}
        </Parts.Popup>
      </Parts.Portal>
    </Parts.Root>
  )
}

export interface ConfirmDialogProps {
  title: string
  cancelLabel: string
  confirmLabel: string
  isDangerous?: boolean
  onCancel: () => void
  onConfirm: () => void
  children?: ReactNode
}

/** The focus begins on Cancel, so that Enter pressed too early does no harm. */
export function ConfirmDialog({ title, cancelLabel, confirmLabel, isDangerous, onCancel, onConfirm, children }: ConfirmDialogProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  return (
    <Dialog
      title={title}
      onClose={onCancel}
      initialFocus={cancel}
      actions={
        <>
          <Button ref={cancel} onClick={onCancel}>
            {cancelLabel}
          </Button>
          <Button look={isDangerous ? 'danger' : 'primary'} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {children}
    </Dialog>
  )
}
