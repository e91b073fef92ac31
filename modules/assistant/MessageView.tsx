// One question or answer of the conversation.

import { Check, Copy, Paperclip, RotateCcw } from 'lucide-react'
import { memo, useMemo, type MouseEvent, type ReactNode } from 'react'
import type { AiErrorCode } from '../../main/ai/channels'
import { aiFailureDetail, aiFailureText, useStrings, type Texts } from '../../page/strings'
import { Button, IconButton, Spinner, useCopying } from '../../page/ui'
import { answerHtml } from './answer-html'
import { searchesOf, type ChatMessage } from './history'
import { ASSISTANT_STRINGS, type AssistantKey } from './strings'

type T = Texts<AssistantKey>

/** These are mended in the settings, though the program finds nothing missing there. */
const NEEDS_SETTINGS: readonly (AiErrorCode | undefined)[] = ['key-refused', 'credits']
export interface MessageViewProps {
  message: ChatMessage
  openLink: (address: string) => void
  /** What can be done about the last answer. */
  next?: {
    /** Another answer can be had. */
    isReady: boolean
    retry: () => void
    openSettings: () => void
  }
}

export const MessageView = memo(function MessageView(props: MessageViewProps) {
  return props.message.role === 'user' ? <Question {...props.message} /> : <Answer {...props} />
})

function Question({ text, attachments = [] }: ChatMessage) {
  return (
    <div className="assistant-question" dir="auto">
      {text}
      {attachments.map(({ path, name }) => (
        <span key={path} className="assistant-file">
          <Paperclip aria-hidden />
          <span>{name}</span>
        </span>
      ))}
    </div>
  )
}

function Answer({ message, openLink, next }: MessageViewProps) {
  const t = useStrings(ASSISTANT_STRINGS)
  const { text, reasoning, activity, state, failure, outcome, notes = [] } = message
  const html = useMemo(() => ({ __html: answerHtml(text) }), [text])
  const searches = searchesOf(message).join(' · ')
  const isWriting = state === 'writing'
  const isMended = failure?.code === 'not-set-up' && next?.isReady
  const needsSettings = next && ((failure?.code === 'not-set-up' && !next.isReady) || NEEDS_SETTINGS.includes(failure?.code))
  /** The program asks him first when the model has made the address up. */
  const follow = (event: MouseEvent): void => {
    const link = (event.target as Element).closest('a')
    if (!link?.href || event.button === 2) return
    event.preventDefault()
    openLink(link.href)
  }
  return (
    <article className="assistant-answer">
      {reasoning && (
        <details className="assistant-reasoning">
          <summary>{t('reasoning')}</summary>
          <p dir="auto">{reasoning}</p>
        </details>
      )}
      {/* Screen readers pass over pieces that come while it is written. Whole, it comes anew and is read out. */}
      {text && (
        <div
          key={isWriting ? 'pieces' : 'whole'}
          className="assistant-text"
          dir="auto"
          onClick={follow}
          onAuxClick={follow}
          dangerouslySetInnerHTML={html}
        />
      )}
      {isWriting && (
        <p className="assistant-note">
          <Spinner />
          {activity ?? t(text ? 'writing' : 'thinking')}
        </p>
      )}
      {searches && (
        <p className="assistant-note" dir="auto">
          {t('searchedWeb', { words: searches })}
        </p>
      )}
      {state === 'stopped' && <p className="assistant-note">{t('stopped')}</p>}
      {state === 'cut-off' && <p className="assistant-note">{t('cutOff')}</p>}
      {failure && !isMended && (
        <Failure {...failure} isInAnswer={text !== ''} t={t}>
          {needsSettings && (
            <Button size="small" onClick={next.openSettings}>
              {t('openSettings')}
            </Button>
          )}
        </Failure>
      )}
      {outcome}
      {notes.map(note => (
        <p key={note} className="assistant-note">
          {note}
        </p>
      ))}
      {!isWriting && (
        <div className="assistant-actions">
          {text && <CopyButton text={text} t={t} />}
          {next?.isReady && (failure ?? state === 'stopped') && (
            <Button look="quiet" size="small" onClick={next.retry}>
              <RotateCcw aria-hidden />
              {t('tryAgain')}
            </Button>
          )}
        </div>
      )}
    </article>
  )
}

interface FailureProps extends NonNullable<ChatMessage['failure']> {
  /** A part of the answer has come. */
  isInAnswer: boolean
  t: T
  children: ReactNode
}

/** What the provider said of a failure of no known kind is there for those who want to know. */
function Failure({ isInAnswer, t, children, ...failure }: FailureProps) {
  const detail = aiFailureDetail(failure)
  return (
    <div className="assistant-failure" role="alert">
      <p dir="auto">{isInAnswer && detail !== undefined ? t('brokenOff') : aiFailureText(failure)}</p>
      {detail !== undefined && (
        <details className="assistant-detail">
          <summary>{t('details')}</summary>
          <p dir="auto">{detail}</p>
        </details>
      )}
      {children}
    </div>
  )
}

/** With its formatting for documents, and as the model wrote it for everything else. */
function CopyButton({ text, t }: { text: string; t: T }) {
  const [isCopied, copy] = useCopying(() => {
    const blob = (type: string, content: string) => new Blob([content], { type })
    const item = new ClipboardItem({ 'text/plain': blob('text/plain', text), 'text/html': blob('text/html', answerHtml(text)) })
    return navigator.clipboard.write([item])
  })
  return <IconButton size="small" icon={isCopied ? <Check /> : <Copy />} label={t(isCopied ? 'copied' : 'copyAnswer')} onClick={copy} />
}
