// The page of one Markdown document: its text and how that will look, side by side or one of them alone.

import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react'
import type { MarkdownApi } from '../../../bridge'
import { fileNameOf } from '../../../common'
import { useStrings } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import { useStore } from '../../shared'
import { MARKDOWN_STRINGS } from '../strings'
import { Workbench } from '../workbench'
import { FindInText } from './FindInText'
import { FormatBar, type ViewMode } from './FormatBar'

export interface MarkdownPageProps {
  api: MarkdownApi
}

export function MarkdownPage({ api }: MarkdownPageProps) {
  const t = useStrings(MARKDOWN_STRINGS)
  const texts = useRef(t)
  useLayoutEffect(() => void (texts.current = t), [t])
  const source = useRef<HTMLDivElement>(null)
  const preview = useRef<HTMLDivElement>(null)
  const [workbench, setWorkbench] = useState<Workbench>()
  const [mode, setMode] = useState<ViewMode>('both')
  const [isAssistantOpen, setAssistantOpen] = useState(false)

  useEffect(() => {
    const made = new Workbench({
      api,
      source: source.current!,
      preview: preview.current!,
      texts: () => texts.current,
      showError: showMessage,
    })
    setWorkbench(made)
    void made.open()
    return () => made.close()
  }, [api])

  /** Matches are shown in the source. */
  const find = (): void => {
    if (mode === 'preview') setMode('both')
    workbench?.find()
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    const isFind = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey && event.key.toLowerCase() === 'f'
    // The editor has keys of its own.
    if (!isFind || event.isDefaultPrevented()) return
    event.preventDefault()
    find()
  }

  return (
    <main className="markdown" data-view={mode} onKeyDown={onKeyDown}>
      <FormatBar
        workbench={workbench}
        mode={mode}
        onMode={setMode}
        onFind={find}
        isAssistantOpen={isAssistantOpen}
        onAssistant={() => setAssistantOpen(!isAssistantOpen)}
      />
      <div className="markdown-panes">
        <div className="markdown-views">
          <div ref={source} className="markdown-source" />
          <div ref={preview} className="markdown-preview" tabIndex={0} role="document" aria-label={t('previewView')}>
            <article className="markdown-text" />
          </div>
          {workbench && <FindInText workbench={workbench} />}
          {workbench && <Notice workbench={workbench} />}
        </div>
        {workbench && isAssistantOpen && <Assistant api={api} workbench={workbench} onClose={() => setAssistantOpen(false)} />}
      </div>
      {workbench && <StatusBar workbench={workbench} />}
    </main>
  )
}

function Assistant({ api, workbench, onClose }: MarkdownPageProps & { workbench: Workbench; onClose: () => void }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const path = useStore(workbench.work.store, state => state.path)
  const name = path === null ? t('untitled') : fileNameOf(path)
  return (
    <AssistantSide
      api={api}
      document={{ name, readText: () => workbench.view.state.doc.toString() }}
      onClose={() => {
        onClose()
        workbench.view.focus()
      }}
    />
  )
}

function StatusBar({ workbench }: { workbench: Workbench }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const words = useStore(workbench.store, state => state.words)
  const characters = useStore(workbench.store, state => state.characters)
  const state = useStore(workbench.work.store, ({ isUnsaved, path }) => (isUnsaved ? 'unsaved' : path === null ? undefined : 'saved'))
  const written = (count: number): string => count.toLocaleString(document.documentElement.lang)
  return (
    <footer className="markdown-status">
      <span role="status">{state && t(state)}</span>
      <span>{t('words', { count: written(words) })}</span>
      <span>{t('characters', { count: written(characters) })}</span>
    </footer>
  )
}

function Notice({ workbench }: { workbench: Workbench }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const notice = useStore(workbench.store, ({ isExporting, isStuck, isRestored }) => {
    if (isExporting) return 'exporting'
    if (isStuck) return 'previewStuck'
    return isRestored ? 'restored' : undefined
  })
  return (
    notice && (
      <p className="markdown-notice" role="status">
        {t(notice)}
      </p>
    )
  )
}
