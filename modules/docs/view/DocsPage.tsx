// The page of one document: the bars, the document on its pages, and what opens over it.

import { useCallback, useEffect, useMemo, useState, useSyncExternalStore, type ReactNode } from 'react'
import type { DocsApi } from '../../../bridge'
import type { DocsCommand } from '../../../main/hosts/docs/channels'
import { useStrings } from '../../../page/strings'
import { Spinner, showMessage } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { setDrawnWords } from '../look/words'
import { DOCS_STRINGS } from '../strings'
import { CommentPopover } from './CommentPopover'
import { DocsToolbar } from './DocsToolbar'
import { DocumentCanvas } from './DocumentCanvas'
import { FindBar } from './FindBar'
import { LinkDialog } from './LinkDialog'
import { ParagraphDialog } from './ParagraphDialog'
import { PasswordForm } from './PasswordForm'
import { ShortcutsDialog } from './ShortcutsDialog'
import { StatusBar } from './StatusBar'
import { WordCountDialog } from './WordCountDialog'
import { createActions, menuCommands, type OpenPanel } from './actions'
import { DocsSession } from './session'

export interface DocsPageProps {
  api: DocsApi
  /** Stands beside the document. */
  side?: ReactNode
}

export function DocsPage({ api, side }: DocsPageProps) {
  const t = useStrings(DOCS_STRINGS)
  const [session] = useState(() => new DocsSession({ api, untitled: () => t('untitled'), showError: showMessage }))
  const state = useSyncExternalStore(
    useCallback(listener => session.subscribe(listener), [session]),
    () => session.state,
  )
  const [editor, setEditor] = useState<DocsEditor>()
  const [panel, setPanel] = useState<OpenPanel>()
  const [isFinding, setFinding] = useState(false)
  const [isDark, setDark] = useState(false)
  const [isPrinting, setPrinting] = useState(false)
  setDrawnWords({ picture: t('picture'), linkedPicture: t('linkedPicture'), object: t('object') })

  useEffect(() => session.start(), [session])
  const onEditor = useCallback(
    (next: DocsEditor | undefined) => {
      session.setEditor(next)
      setEditor(next)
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
        openFind: () => setFinding(true),
        toggleDarkCanvas: () => setDark(dark => !dark),
        showError: showMessage,
        onPrinting: setPrinting,
      }),
    [api, session, editor],
  )
  useEffect(() => {
    const commands = editor && actions ? menuCommands(actions, editor) : {}
    api.reportMenuState({ commands: Object.keys(commands) as DocsCommand[], aiSidebar: false, darkCanvas: isDark })
    return api.onCommand(command => commands[command]?.())
  }, [api, editor, actions, isDark])

  const { stage } = state
  const closePanel = (): void => {
    setPanel(undefined)
    editor?.view.focus()
  }
  return (
    <main className="docs" data-dark={isDark ? '' : undefined}>
      {editor && actions && <DocsToolbar editor={editor} actions={actions} />}
      <div className="docs-middle">
        {stage.kind === 'open' && <DocumentCanvas file={stage.file} author={t('author')} onEditor={onEditor} />}
        {stage.kind === 'opening' && (
          <div className="docs-notice">
            <Spinner />
            <p>{t('opening')}</p>
          </div>
        )}
        {stage.kind === 'failed' && (
          <div className="docs-notice docs-failure" role="alert">
            <h1>{t('openFailed')}</h1>
            <p>{stage.message}</p>
          </div>
        )}
        {stage.kind === 'password' && (
          <PasswordForm name={stage.name} error={stage.error} onPassword={password => session.openWithPassword(password)} />
        )}
        {editor && isFinding && (
          <FindBar
            editor={editor}
            onClose={() => {
              setFinding(false)
              editor.view.focus()
            }}
          />
        )}
        {editor && <CommentPopover editor={editor} />}
        {side && <aside className="docs-side">{side}</aside>}
      </div>
      {editor && actions && <StatusBar editor={editor} actions={actions} session={state} isPrinting={isPrinting} />}
      {editor && panel === 'link' && <LinkDialog editor={editor} onClose={closePanel} />}
      {editor && panel === 'paragraph' && <ParagraphDialog editor={editor} onClose={closePanel} />}
      {editor && panel === 'word-count' && <WordCountDialog editor={editor} onClose={closePanel} />}
      {panel === 'shortcuts' && <ShortcutsDialog onClose={closePanel} />}
    </main>
  )
}
