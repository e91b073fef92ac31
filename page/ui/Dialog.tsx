// Modal dialogs, shown while rendered: a general one, one that asks before something is done, and one with fields to fill in.

import { Dialog as Parts } from '@base-ui/react/dialog'
import {
  createContext,
  useContext,
  useEffect,
  useId,
  useRef,
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react'
import { Button } from './Button'
import { focusAtOnce } from './walking'
import './dialog.css'

/** Whether the page is in front. Behind another one its dialogs are put away, and come back with it as they were left. */
export const DialogsInFront = createContext(true)

export interface DialogProps {
  title: string
  /** Escape, a press beside the dialog, or its own buttons. */
  onClose: () => void
  /** The row of buttons at the foot. */
  actions?: ReactNode
  size?: 'normal' | 'large'
  /** What has the focus first; else the first control. */
  initialFocus?: RefObject<HTMLElement | null>
  /** Something was typed: a press beside the dialog does not throw it away. */
  isChanged?: boolean
  /** The answer is on its way, and the dialog waits for it. */
  isBusy?: boolean
  /** The dialog has something to say and no fields, so screen readers speak all of it at once. A plain text always is. */
  isMessage?: boolean
  children?: ReactNode
}

export function Dialog(props: DialogProps) {
  const { title, onClose, actions, size = 'normal', initialFocus, isChanged, isBusy, children } = props
  const { isMessage = typeof children === 'string' } = props
  const isInFront = usePageOutOfReach()
  const wasPressed = usePressSinceOpen()
  const box = useRef<HTMLDivElement>(null)
  const body = (
    <div ref={scrollByKeys} className="ui-dialog-body">
      {children}
    </div>
  )
  return (
    <Parts.Root
      open={isInFront}
      onOpenChange={(isOpen, { reason }) => !isOpen && !isBusy && (reason !== 'outside-press' || wasPressed.current) && onClose()}
      disablePointerDismissal={isChanged}
    >
      <Parts.Portal keepMounted>
        <Parts.Backdrop className="ui-backdrop" />
        <Parts.Popup
          ref={box}
          className="ui-dialog"
          data-size={size}
          initialFocus={() => focusAtOnce(box, initialFocus)}
          onKeyDown={submitFromOutside}
        >
          <Parts.Title className="ui-dialog-title">{title}</Parts.Title>
          {children && (isMessage ? <Parts.Description render={body} /> : body)}
          {actions && <div className="ui-dialog-actions">{actions}</div>}
        </Parts.Popup>
      </Parts.Portal>
    </Parts.Root>
  )
}

/**
 * A press that takes what a field holds may bring a message about it, and goes on beside that. It neither ends the dialog, before anybody has
 * read it, nor takes the keys from it.
 */
function usePressSinceOpen(): RefObject<boolean> {
  const wasPressed = useRef(false)
  useEffect(() => {
    const press = (): void => void (wasPressed.current = true)
    const goOn = (event: MouseEvent): void => {
      if (!wasPressed.current) event.preventDefault()
    }
    window.addEventListener('pointerdown', press, true)
    window.addEventListener('mousedown', goOn, true)
    return () => {
      window.removeEventListener('pointerdown', press, true)
      window.removeEventListener('mousedown', goOn, true)
    }
  }, [])
  return wasPressed
}

/** Whoever has drawn or clicked beside the fields has left them, and Enter takes what they hold all the same. */
function submitFromOutside({ key, target, currentTarget }: KeyboardEvent<HTMLElement>): void {
  if (key === 'Enter' && target === currentTarget) currentTarget.querySelector<HTMLElement>('button[type=submit]:not([disabled])')?.click()
}

/** Text that is longer than the dialog, with nothing in it that could have the focus. */
function scrollByKeys(body: HTMLElement | null): void {
  const isLong = body !== null && body.scrollHeight > body.clientHeight
  if (isLong && !body.querySelector('button, input, textarea, select, a[href], [tabindex]')) body.tabIndex = 0
}

export interface ModalBoxProps {
  label: string
  className: string
  onClose: () => void
  initialFocus?: RefObject<HTMLElement | null>
  children: ReactNode
}

/** A dialog whose content, title included, is all its own. */
export function ModalBox({ label, className, onClose, initialFocus, children }: ModalBoxProps) {
  const isInFront = usePageOutOfReach()
  const box = useRef<HTMLDivElement>(null)
  return (
    <Parts.Root open={isInFront} onOpenChange={isOpen => !isOpen && onClose()} disablePointerDismissal>
      <Parts.Portal keepMounted>
        <Parts.Backdrop className="ui-backdrop" />
        <Parts.Popup ref={box} className={`ui-dialog ${className}`} aria-label={label} initialFocus={() => focusAtOnce(box, initialFocus)}>
          {children}
        </Parts.Popup>
      </Parts.Portal>
    </Parts.Root>
  )
}

let openDialogs = 0

/**
 * At the end of a dialog, Tab leads back to its beginning one picture later. Pressed again before that, it would go on behind it.
 * Answers whether the dialog is to be seen.
 */
function usePageOutOfReach(): boolean {
  const isInFront = useContext(DialogsInFront)
  useEffect(() => {
    if (!isInFront) return undefined
    const page = document.getElementById('root')
    openDialogs++
    page?.toggleAttribute('inert', true)
    return () => {
      openDialogs--
      page?.toggleAttribute('inert', openDialogs > 0)
    }
  }, [isInFront])
  return isInFront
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
      isMessage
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

export interface FormDialogProps extends Pick<DialogProps, 'size' | 'isChanged' | 'isBusy'> {
  title: string
  cancelLabel: string
  submitLabel: string
  /** While the fields hold nothing that could be taken. */
  isIncomplete?: boolean
  hasTwoColumns?: boolean
  /** Buttons before the other two. */
  moreActions?: ReactNode
  onCancel: () => void
  /** The button, or Enter in a field. */
  onSubmit: () => void
  /** Each label holds its field. */
  children: ReactNode
}

export function FormDialog(props: FormDialogProps) {
  const { title, cancelLabel, submitLabel, isIncomplete, size, isChanged, isBusy, hasTwoColumns, moreActions } = props
  const { onCancel, onSubmit, children } = props
  const formId = useId()
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <Dialog
      title={title}
      onClose={onCancel}
      size={size}
      isChanged={isChanged}
      isBusy={isBusy}
      actions={
        <>
          {moreActions}
          <Button disabled={isBusy} onClick={onCancel}>
            {cancelLabel}
          </Button>
          <Button look="primary" type="submit" form={formId} disabled={isIncomplete || isBusy}>
            {submitLabel}
          </Button>
        </>
      }
    >
      <form id={formId} className="ui-dialog-fields" data-columns={hasTwoColumns ? '' : undefined} onSubmit={submit}>
        {children}
      </form>
    </Dialog>
  )
}
