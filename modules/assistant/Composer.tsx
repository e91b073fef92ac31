// Where the user writes a question and attaches files to it.

import { ArrowUp, Paperclip, Square, X } from 'lucide-react'
import { useRef, useState, type KeyboardEvent } from 'react'
import { useStrings } from '../../page/strings'
import { IconButton, TextArea, showMessage } from '../../page/ui'
import type { Attachment, AttachmentApi } from './history'
import { ASSISTANT_STRINGS } from './strings'

export interface ComposerProps {
  api: AttachmentApi
  isWriting: boolean
  onAsk: (text: string, attachments: readonly Attachment[]) => void
  onStop: () => void
}

export function Composer({ api, isWriting, onAsk, onStop }: ComposerProps) {
  const t = useStrings(ASSISTANT_STRINGS)
  const field = useRef<HTMLTextAreaElement>(null)
  const [text, setText] = useState('')
  const [attachments, setAttachments] = useState<readonly Attachment[]>([])

  const send = (): void => {
    if (isWriting || !text.trim()) return
    onAsk(text, attachments)
    setText('')
    setAttachments([])
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    // An input method ends a word with Enter too.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }
  const attach = async (): Promise<void> => {
    const picked = await api.pickAttachments()
    if (picked?.rejected.length) showMessage(picked.rejected.join('\n'))
    const added = picked?.accepted ?? []
    setAttachments(known => [...known, ...added.filter(({ path }) => !known.some(other => other.path === path))])
    field.current?.focus()
  }

  return (
    <form
      className="assistant-composer"
      onSubmit={event => {
        event.preventDefault()
        send()
      }}
    >
      {attachments.length > 0 && (
        <ul className="assistant-files">
          {attachments.map(({ path, name }) => (
            <li key={path} className="assistant-file">
              <span>{name}</span>
              <IconButton
                size="small"
                icon={<X />}
                label={t('removeAttachment', { name })}
                onClick={() => setAttachments(known => known.filter(other => other.path !== path))}
              />
            </li>
          ))}
        </ul>
      )}
      <TextArea
        ref={field}
        dir="auto"
        rows={2}
        autoFocus
        aria-label={t('placeholder')}
        placeholder={t('placeholder')}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="assistant-buttons">
        <IconButton size="small" icon={<Paperclip />} label={t('attach')} onClick={() => void attach()} />
        {isWriting ? (
          <IconButton size="small" icon={<Square fill="currentColor" />} label={t('stop')} onClick={onStop} />
        ) : (
          <IconButton size="small" look="primary" icon={<ArrowUp />} label={t('send')} type="submit" disabled={!text.trim()} />
        )}
      </div>
    </form>
  )
}
