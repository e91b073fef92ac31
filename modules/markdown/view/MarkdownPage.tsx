// The page of one Markdown document: its text and how that will look, side by side or one of them alone.

import { SearchQuery, findNext, findPrevious, replaceAll, replaceNext, setSearchQuery } from '@codemirror/search'
import type { Command } from '@codemirror/view'
import { useCallback, useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore, type KeyboardEvent } from 'react'
import type { MarkdownApi } from '../../../bridge'
import { useStrings } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import { FindBar, type FindQuery, type FoundMatches } from '../../shared'
import { countMatches } from '../source/source-editor'
import { MARKDOWN_STRINGS } from '../strings'
import { Workbench, type WorkbenchState } from '../workbench'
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

/** Each reader is drawn again only when its own part changes: a key in the text must not cost a toolbar. */
export function useWorkbench<Value>(workbench: Workbench, read: (state: WorkbenchState) => Value): Value {
  return useSyncExternalStore(
    useCallback(listener => workbench.subscribe(listener), [workbench]),
    () => read(workbench.state),
  )
}

function Assistant({ api, workbench, onClose }: MarkdownPageProps & { workbench: Workbench; onClose: () => void }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const path = useWorkbench(workbench, state => state.path)
  const name = path?.split(/[\\/]/).at(-1) ?? t('untitled')
  return (
    <AssistantSide
      api={api}
      document={{ name, path: path ?? null, readText: () => workbench.view.state.doc.toString() }}
      onClose={() => {
        onClose()
        workbench.view.focus()
      }}
    />
  )
}

function StatusBar({ workbench }: { workbench: Workbench }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const words = useWorkbench(workbench, state => state.words)
  const characters = useWorkbench(workbench, state => state.characters)
  const state = useWorkbench(workbench, ({ isUnsaved, path }) => (isUnsaved ? 'unsaved' : path && 'saved'))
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
  const notice = useWorkbench(workbench, ({ isExporting, isStuck, isRestored }) => {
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

function FindInText({ workbench }: { workbench: Workbench }) {
  const finding = useWorkbench(workbench, state => state.finding)
  return finding > 0 ? <OpenFindBar key={finding} workbench={workbench} /> : null
}

/** In a longer text matches are counted when the user rests, or every letter would have to wait for it. */
const QUICKLY_COUNTED = 300_000
const REST_MS = 250

function OpenFindBar({ workbench }: { workbench: Workbench }) {
  const { view } = workbench
  const [matches, setMatches] = useState<FoundMatches>()
  const counting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const query = useRef<FindQuery>({ text: '', matchCase: false, wholeWords: false })
  /** Searches for the query, and then does what the user wants with the matches. */
  const run = useCallback(
    (command?: Command, replace = '') => {
      const { text, matchCase, wholeWords } = query.current
      const search = new SearchQuery({ search: text, caseSensitive: matchCase, wholeWord: wholeWords, literal: true, replace })
      view.dispatch({ effects: setSearchQuery.of(search) })
      command?.(view)
      clearTimeout(counting.current)
      const count = (): void => setMatches(countMatches(view.state, search))
      if (view.state.doc.length < QUICKLY_COUNTED) count()
      else {
        setMatches(undefined)
        counting.current = setTimeout(count, REST_MS)
      }
    },
    [view],
  )
  useEffect(() => () => clearTimeout(counting.current), [])
  const onQuery = useCallback(
    (next: FindQuery) => {
      query.current = next
      run(findHere)
    },
    [run],
  )
  return (
    <FindBar
      initialText={selectedLine(workbench)}
      matches={matches}
      onQuery={onQuery}
      onNext={() => run(findNext)}
      onPrevious={() => run(findPrevious)}
      onReplace={replacement => run(replaceNext, replacement)}
      onReplaceAll={replacement => run(replaceAll, replacement)}
      onClose={() => {
        workbench.endFind()
        view.focus()
      }}
    />
  )
}

/** The first match from the cursor on: that which is selected, while the user goes on writing what to look for. */
const findHere: Command = view => {
  view.dispatch({ selection: { anchor: view.state.selection.main.from } })
  return findNext(view)
}

/** What is selected is what most want to look for. */
function selectedLine({ view }: Workbench): string {
  const { from, to } = view.state.selection.main
  return to - from < 200 ? view.state.sliceDoc(from, to).split('\n')[0]! : ''
}
