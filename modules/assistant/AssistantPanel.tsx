// The panel beside a document in which the user talks with the assistant about it. Every editor's page shows the same one.

import { Settings, Sparkles, Trash2, X } from 'lucide-react'
import {
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type DragEvent,
  type ReactNode,
  type UIEvent,
} from 'react'
import type { AssistantApi } from '../../bridge'
import { LocaleContext, useStrings } from '../../page/strings'
import { Button, ConfirmDialog, IconButton } from '../../page/ui'
import { copyWithoutLook } from '../clipboard'
import { useStore, whenNear } from '../editor'
import { useAttachedFiles } from './attached-files'
import { Composer } from './Composer'
import { Conversation } from './conversation'
import type { AssistantDocument } from './document-tools'
import { MessageView } from './MessageView'
import { ASSISTANT_STRINGS } from './strings'
import './assistant.css'

export interface AssistantPanelProps {
  api: AssistantApi
  document: AssistantDocument
  onClose: () => void
}

const SUGGESTIONS = ['suggestSummary', 'suggestRisks', 'suggestDates'] as const

export function AssistantPanel({ api, document, onClose }: AssistantPanelProps) {
  const t = useStrings(ASSISTANT_STRINGS)
  const conversation = useConversation(api, document)
  const attached = useAttachedFiles(api, conversation.unsent.attachments)
  useEffect(() => conversation.keepUnsent({ attachments: attached.files }), [conversation, attached.files])
  const { messages, isWriting, readiness, isIncomplete, notKept } = useStore(conversation.store, snapshot => snapshot)
  const [isClearing, setClearing] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  /** For buttons that go with the answer: the user can write on at once. */
  const andWriteOn = (act: () => void) => (): void => {
    act()
    field.current?.focus()
  }
  const openSettings = (): void => void api.openAssistantSettings()
  const isReady = readiness?.ready !== false
  /** Elsewhere in the page a dropped document is opened. */
  const onDrop = (event: DragEvent): void => {
    const { files } = event.dataTransfer
    if (files.length === 0) return
    event.preventDefault()
    void attached.take([...files])
    // What is typed next is the question, and no part of the document.
    field.current?.focus()
  }

  return (
    <section className="assistant" aria-label={t('assistant')} onDrop={onDrop}>
      <header>
        <Sparkles aria-hidden />
        <h2>{t('assistant')}</h2>
        {messages.length > 0 && <IconButton size="small" icon={<Trash2 />} label={t('clear')} onClick={() => setClearing(true)} />}
        <IconButton size="small" icon={<X />} label={t('close')} onClick={onClose} />
      </header>
      <MessageList
        isWriting={isWriting}
        version={messages}
        messages={messages.map((message, index) => (
          <MessageView
            key={message.id}
            message={message}
            openLink={api.openAnswerLink}
            next={index === messages.length - 1 ? { isReady, retry: andWriteOn(conversation.retryLast), openSettings } : undefined}
          />
        ))}
        beginning={
          isIncomplete && (
            <div className="assistant-note">
              {t('missingEarlier')}
              <Button size="small" onClick={() => void conversation.open()}>
                {t('tryAgain')}
              </Button>
            </div>
          )
        }
      >
        {notKept && <p className="assistant-note">{notKept}</p>}
        {/* A failure of this kind gives the reason itself. */}
        {!isReady && !isWriting && messages.at(-1)?.failure?.code !== 'not-set-up' && (
          <div className="assistant-card">
            <h3>{t('notSetUp')}</h3>
            <p dir="auto">{readiness?.reason}</p>
            <Button look="primary" onClick={openSettings}>
              <Settings aria-hidden />
              {t('openSettings')}
            </Button>
          </div>
        )}
        {readiness?.ready && messages.length === 0 && (
          <div className="assistant-start">
            <p>{t('begin')}</p>
            {SUGGESTIONS.map(key => (
              <Button key={key} onClick={andWriteOn(() => void conversation.ask(t(key)))}>
                {t(key)}
              </Button>
            ))}
          </div>
        )}
      </MessageList>
      <Composer
        field={field}
        attached={attached}
        isWriting={isWriting}
        begun={conversation.unsent.text}
        onWrite={text => conversation.keepUnsent({ text })}
        onAsk={(text, attachments) => void conversation.ask(text, attachments)}
        onStop={andWriteOn(() => conversation.stop())}
      >
        {document.choices?.(question => void conversation.ask(question))}
      </Composer>
      <p className="assistant-warning">{t('mayErr')}</p>
      {isClearing && (
        <ConfirmDialog
          title={t('clearQuestion')}
          cancelLabel={t('cancel')}
          confirmLabel={t('delete')}
          isDangerous
          onCancel={() => setClearing(false)}
          onConfirm={() => {
            setClearing(false)
            void conversation.clear()
          }}
        >
          {t('clearDetail')}
        </ConfirmDialog>
      )}
    </section>
  )
}

/** Each page has one. It goes on while something else stands in the panel's place. */
const conversations = new WeakMap<AssistantApi, Conversation>()

function useConversation(api: AssistantApi, document: AssistantDocument): Conversation {
  const t = useStrings(ASSISTANT_STRINGS)
  const { lang } = useContext(LocaleContext)
  const surroundings = { document, lang, t }
  const [conversation] = useState(() => conversations.get(api) ?? new Conversation(api, surroundings))
  useEffect(() => {
    void conversation.checkReadiness()
    if (!conversations.has(api)) {
      conversations.set(api, conversation)
      conversation.open().catch((error: unknown) => console.error('The conversation could not be opened.', error))
    }
    // The user may come back from the settings.
    const check = (): void => void conversation.checkReadiness()
    window.addEventListener('focus', check)
    return () => window.removeEventListener('focus', check)
  }, [api, conversation])
  useEffect(() => conversation.update(surroundings))
  return conversation
}

interface MessageListProps {
  isWriting: boolean
  /** Another value for every change of what is shown. */
  version: unknown
  messages: readonly ReactNode[]
  beginning: ReactNode
  /** What stands below the messages. */
  children: ReactNode
}

/** A long conversation would take a second to draw. */
const DRAWN_AT_ONCE = 20

/** Follows the end of the conversation, unless the user has scrolled back to read. What is above is drawn when he comes near. */
function MessageList({ isWriting, version, messages, beginning, children }: MessageListProps) {
  const t = useStrings(ASSISTANT_STRINGS)
  const [drawn, setDrawn] = useState(DRAWN_AT_ONCE)
  const list = useRef<HTMLDivElement>(null)
  const isAtEnd = useRef(true)
  const showEnd = (): void => {
    if (isAtEnd.current) list.current!.scrollTop = list.current!.scrollHeight
  }
  // Who asks wants to see the answer, wherever he was reading.
  useLayoutEffect(() => {
    if (isWriting) isAtEnd.current = true
  }, [isWriting])
  useLayoutEffect(showEnd, [version])
  // Attached files and a long question take room from the conversation.
  useEffect(() => {
    const observer = new ResizeObserver(showEnd)
    observer.observe(list.current!)
    return () => observer.disconnect()
  }, [])
  const onScroll = ({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent): void => {
    isAtEnd.current = scrollTop + clientHeight > scrollHeight - 24
  }
  return (
    <div
      ref={list}
      className="assistant-messages"
      role="log"
      aria-label={t('assistant')}
      aria-busy={isWriting}
      tabIndex={0}
      onScroll={onScroll}
      onCopy={event => copyWithoutLook(event, event.currentTarget)}
    >
      {messages.length > drawn ? <Earlier key={drawn} onNear={() => setDrawn(drawn + DRAWN_AT_ONCE)} /> : beginning}
      {messages.slice(-drawn)}
      {children}
    </div>
  )
}

function Earlier({ onNear }: { onNear: () => void }) {
  const place = useRef<HTMLDivElement>(null)
  const near = useEffectEvent(onNear)
  useEffect(() => whenNear(place.current!, () => near()), [])
  return <div ref={place} />
}
