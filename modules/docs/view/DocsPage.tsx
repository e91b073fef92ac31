// The page of one document: the bars, the document on its pages, and what opens over it.

import { useCallback, useEffect, useMemo, useState, type ComponentType } from 'react'
import type { DocsApi } from '../../../bridge'
import type { DocsCommand } from '../../../main/hosts/docs/channels'
import { useStrings } from '../../../page/strings'
import { Spinner, showMessage } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import { Notice, PasswordForm, focusWhenActive, useStore } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { setDrawnWords } from '../look/words'
import { DOCS_STRINGS } from '../strings'
import { CommentDialog } from './CommentDialog'
import { CommentPopover } from './CommentPopover'
import { DocsToolbar } from './DocsToolbar'
import { DocumentCanvas } from './DocumentCanvas'
import { FindBar } from './FindBar'
import { LinkDialog } from './LinkDialog'
import { PageDialog } from './PageDialog'
import { ParagraphDialog } from './ParagraphDialog'
import { ShortcutsDialog } from './ShortcutsDialog'
import { StatusBar } from './StatusBar'
import { WordCountDialog } from './WordCountDialog'
import { documentText } from './document-text'
import { createActions, menuCommands, type OpenPanel } from './actions'
import { DocsSession } from './session'

const PANELS: Record<OpenPanel, ComponentType<{ editor: DocsEditor; onClose: () => void }>> = {
  link: LinkDialog,
  comment: CommentDialog,
  page: PageDialog,
  paragraph: ParagraphDialog,
  'word-count': WordCountDialog,
  shortcuts: ShortcutsDialog,
}

export function DocsPage({ api }: { api: DocsApi }) {
  const t = useStrings(DOCS_STRINGS)
  const [session] = useState(() => new DocsSession({ api, untitled: () => t('untitled'), showError: showMessage }))
  const { stage } = useStore(session.store, snapshot => snapshot)
  const work = useStore(session.work.store, snapshot => snapshot)
  const [editor, setEditor] = useState<DocsEditor>()
  const [panel, setPanel] = useState<OpenPanel>()
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  const [finding, setFinding] = useState(0)
  const [isDark, setDark] = useState(false)
  const [isPrinting, setPrinting] = useState(false)
  const [isAssistantOpen, setAssistantOpen] = useState(false)
  setDrawnWords({ picture: t('picture'), linkedPicture: t('linkedPicture'), object: t('object') })

  useEffect(() => session.start(), [session])
  const onEditor = useCallback(
    (next: DocsEditor | undefined) => {
      session.setEditor(next)
      setEditor(next)
      // The user can type at once.
      if (next) focusWhenActive(() => next.view.focus())
    },
    [session],
  )
  const actions = useMemo(
    () =>
      editor &&
      createActions({
        api,
        session,
        editor,
        openPanel: setPanel,
        openFind: () => setFinding(calls => calls + 1),
        toggleDarkCanvas: () => setDark(dark => !dark),
        toggleAssistant: () => setAssistantOpen(isOpen => !isOpen),
        showError: showMessage,
        pictureFailed: error => showMessage(t('pictureFailed', { error })),
        onPrinting: setPrinting,
      }),
    [api, session, editor, t],
  )
  useEffect(() => {
    const commands = editor && actions ? menuCommands(actions, editor) : {}
    api.reportMenuState({ commands: Object.keys(commands) as DocsCommand[], aiSidebar: isAssistantOpen, darkCanvas: isDark })
    return api.onCommand(command => commands[command]?.())
  }, [api, editor, actions, isAssistantOpen, isDark])

  const Panel = panel && PANELS[panel]
  const closePanel = (): void => {
    setPanel(undefined)
    editor?.view.focus()
  }
  return (
    <main className="docs" data-dark={isDark ? '' : undefined}>
      {editor && actions && <DocsToolbar editor={editor} actions={actions} isAssistantOpen={isAssistantOpen} />}
      <div className="docs-middle">
        {stage.kind === 'open' && <DocumentCanvas file={stage.file} author={t('author')} onEditor={onEditor} />}
        {stage.kind === 'opening' && (
          <Notice>
            <Spinner />
            <p>{t('opening')}</p>
          </Notice>
        )}
        {stage.kind === 'failed' && (
          <Notice isFailure>
            <h1>{t('openFailed')}</h1>
            <p>{stage.message}</p>
          </Notice>
        )}
        {stage.kind === 'password' && (
          <PasswordForm name={stage.name} error={stage.error} onPassword={password => session.openWithPassword(password)} />
        )}
        {editor && finding > 0 && (
          <FindBar
            key={finding}
            editor={editor}
            onClose={() => {
              setFinding(0)
              editor.view.focus()
            }}
          />
        )}
        {editor && <CommentPopover editor={editor} />}
        {editor && isAssistantOpen && (
          <AssistantSide
            api={api}
            document={{ name: session.title, readText: () => documentText(editor.view.state.doc) }}
            onClose={() => {
              setAssistantOpen(false)
              editor.view.focus()
            }}
          />
        )}
      </div>
      {editor && actions && <StatusBar editor={editor} actions={actions} work={work} isPrinting={isPrinting} />}
      {editor && Panel && <Panel editor={editor} onClose={closePanel} />}
    </main>
  )
}
