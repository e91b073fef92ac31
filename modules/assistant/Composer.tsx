// Where the user writes a question and attaches files to it.

import { ArrowUp, Camera, Paperclip, Square, X } from 'lucide-react'
import { useContext, useState, type ClipboardEvent, type KeyboardEvent, type MouseEvent, type ReactNode, type RefObject } from 'react'
import { useStrings } from '../../page/strings'
import { IconButton, Spinner, StillAwaited, TextArea } from '../../page/ui'
import type { AttachedFiles } from './attached-files'
import type { Attachment } from './history'
import { ASSISTANT_STRINGS } from './strings'

/**
 * Holds the text of a question while it is typed and hands it, with the attached files, to the
 * owner through `onAsk`. Typing goes through `write`, which updates the field and tells the owner,
 * so a composer mounted later can start from that text. Enter and the send button both end in
 * `send`, which empties the field and the attachments afterwards. Files come in by paste or by the
 * two buttons, and `attached`, which the owner holds, keeps them.
 */
export interface ComposerProps {
  field: RefObject<HTMLTextAreaElement | null>
  attached: AttachedFiles
  isWriting: boolean
  /** The question as it was when the panel was closed. */
  begun: string
  /**
   * Gets the whole text on each change, and an empty string once a question is sent.
   */
  onWrite: (text: string) => void
  onAsk: (text: string, attachments: readonly Attachment[]) => void
  onStop: () => void
  /** Buttons of the editor's own. */
  children?: ReactNode
}

export function Composer({ field, attached, isWriting, begun, onWrite, onAsk, onStop, children }: ComposerProps) {
  const t = useStrings(ASSISTANT_STRINGS)
  // `begun` counts at mounting only; a later value does not replace what is in the field.
  const [text, setText] = useState(begun)
  /** Nothing was typed since the last question, so "Undo" is for what the answer has changed in the document. */
  const [isFresh, setIsFresh] = useState(!begun)
  // Kept from the first render, because `autoFocus` acts only when the field is mounted.
  const [isAwaited] = useState(useContext(StillAwaited))
  const write = (changed: string): void => {
    setText(changed)
    onWrite(changed)
  }

  const send = (): void => {
    // Enter gets here without the send button, so its conditions are checked again. A question
    // typed during an answer stays in the field.
    if (isWriting || !text.trim()) return
    onAsk(
      text,
      attached.files.map(({ path, name, ext }) => ({ path, name, ext })),
    )
    write('')
    // `write` leaves this flag alone, so emptying the field by sending does not count as typing.
    setIsFresh(true)
    attached.clear()
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    // An input method ends a word with Enter too.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Without this, Enter would also put a line break into the field.
    event.preventDefault()
    send()
  }
  const onPaste = (event: ClipboardEvent): void => {
    const { files, types } = event.clipboardData
    // Word processors copy a text as a picture too.
    if (files.length === 0 || types.includes('text/plain')) return
    event.preventDefault()
    void attached.take([...files])
  }
  /** The user may be writing in the document by now. */
  const writeOn = (): void => {
    const { activeElement, body } = document
    // Focus moves only if nothing else holds it or it is still inside this form.
    if (!activeElement || activeElement === body || field.current?.form?.contains(activeElement)) field.current?.focus()
  }
  /** All of the frame belongs to the field. */
  const onMouseDown = (event: MouseEvent): void => {
    if ((event.target as Element).closest('button, textarea')) return
    // Otherwise the press would take the focus from the field.
    event.preventDefault()
    field.current?.focus()
  }

  return (
    <form
      className="assistant-composer"
      onMouseDown={onMouseDown}
      onSubmit={event => {
        // Keeps the browser from submitting the form itself and loading a page.
        event.preventDefault()
        send()
      }}
    >
      {attached.files.length > 0 && (
        <ul className="assistant-files">
          {attached.files.map(({ path, name, isReading }) => (
            <li key={path} className="assistant-file" aria-busy={isReading}>
              {isReading ? <Spinner /> : <Paperclip aria-hidden />}
              <span>{name}</span>
              <IconButton size="small" icon={<X />} label={t('removeAttachment', { name })} onClick={() => attached.remove(path)} />
            </li>
          ))}
        </ul>
      )}
      {attached.problems.length > 0 && (
        <div className="assistant-problems" role="alert">
          <div>
            {attached.problems.map(problem => (
              <p key={problem} dir="auto">
                {problem}
              </p>
            ))}
          </div>
          <IconButton size="small" icon={<X />} label={t('close')} onClick={() => attached.forgetProblems()} />
        </div>
      )}
      <TextArea
        ref={field}
        dir="auto"
        rows={2}
        autoFocus={isAwaited}
        aria-label={t('placeholder')}
        placeholder={t('placeholder')}
        data-applied={isFresh ? '' : undefined}
        value={text}
        onChange={event => {
          write(event.target.value)
          // Deleting everything again does not make it fresh; only the next sent question does.
          setIsFresh(false)
        }}
        onKeyDown={onKeyDown}
        onPaste={onPaste}
      />
      <div className="assistant-buttons">
        <IconButton size="small" icon={<Paperclip />} label={t('attach')} onClick={() => void attached.pick().then(writeOn)} />
        <IconButton size="small" icon={<Camera />} label={t('attachScreen')} onClick={() => void attached.takeScreen().then(writeOn)} />
        {children}
        {isWriting ? (
          <IconButton size="small" icon={<Square fill="currentColor" />} label={t('stop')} onClick={onStop} />
        ) : (
          <IconButton size="small" look="primary" icon={<ArrowUp />} label={t('send')} type="submit" disabled={!text.trim()} />
        )}
      </div>
    </form>
  )
}
