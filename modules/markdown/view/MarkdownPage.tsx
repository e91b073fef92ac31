// The page of one Markdown document: its text and how that will look, side by side or one of them alone.

import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { MarkdownApi } from '../../../bridge'
import { fileNameOf } from '../../../common'
import { useStrings } from '../../../page/strings'
import { showMessage } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import { EditorFrame, SaveState, StatusRoom, WorkLine, usePageTitle, useStore } from '../../editor'
import { MARKDOWN_STRINGS } from '../strings'
import { Workbench, newWorkbenchState } from '../workbench'
import { FindInText } from './FindInText'
import { FormatBar } from './FormatBar'
import { markdownCommands } from './commands'

export interface MarkdownPageProps {
  api: MarkdownApi
}

/**
 * Renders twice before it is complete: first the frame with two empty boxes, then, once the effect
 * has made a Workbench in them, the toolbar, messages, status and search that depend on it.
 */
export function MarkdownPage({ api }: MarkdownPageProps) {
  const t = useStrings(MARKDOWN_STRINGS)
  // Lets the workbench read the present words through a function. Were t itself used in the effect
  // below, a change of language would close the workbench and open the document anew.
  const texts = useRef(t)
  useLayoutEffect(() => void (texts.current = t), [t])
  const source = useRef<HTMLDivElement>(null)
  const preview = useRef<HTMLDivElement>(null)
  // The function is passed, not called, so React makes the state once, at the first render. It is
  // made apart from the workbench because mode is needed before there is one.
  const [store] = useState(newWorkbenchState)
  const { mode, isAssistantOpen } = useStore(store, state => ({ mode: state.mode, isAssistantOpen: state.isAssistantOpen }))
  const [workbench, setWorkbench] = useState<Workbench>()
  const commands = useMemo(() => workbench && markdownCommands(workbench), [workbench])

  useEffect(() => {
    // Effects run after the boxes are in the page, and these are rendered unconditionally, so both
    // refs are set here.
    const made = new Workbench({
      api,
      store,
      source: source.current!,
      preview: preview.current!,
      texts: () => texts.current,
      showError: showMessage,
    })
    // Set before the document is opened, so that messages and status can be shown meanwhile.
    setWorkbench(made)
    void made.open()
    // Runs when the page goes away or gets another api, before a new workbench is made in the same
    // boxes.
    return () => made.close()
  }, [api, store])

  return (
    <EditorFrame
      toolbar={workbench && commands && <FormatBar workbench={workbench} commands={commands} />}
      message={workbench && <Messages workbench={workbench} />}
      side={workbench && isAssistantOpen && <Assistant api={api} workbench={workbench} />}
      status={workbench && <Status workbench={workbench} />}
      commands={commands}
      focusContent={() => workbench?.focus()}
    >
      <div className="markdown-views" data-view={mode}>
        <div ref={source} className="markdown-source" />
        <div ref={preview} className="markdown-preview" tabIndex={0} role="document" aria-label={t('previewView')}>
          <article className="markdown-text" />
        </div>
        {workbench && <FindInText workbench={workbench} />}
        {workbench && <Notice workbench={workbench} />}
      </div>
    </EditorFrame>
  )
}

/**
 * A component of its own because usePageTitle is a hook and needs a workbench: MarkdownPage, which
 * at first has none, could not call it conditionally.
 */
function Messages({ workbench }: { workbench: Workbench }) {
  usePageTitle(workbench.work)
  return <WorkLine work={workbench.work} />
}

function Assistant({ api, workbench }: MarkdownPageProps & { workbench: Workbench }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const path = useStore(workbench.work.store, state => state.path)
  const name = path === null ? t('untitled') : fileNameOf(path)
  return (
    <AssistantSide
      api={api}
      document={{
        name,
        // Read when asked for, so the assistant gets the text as it is then and not as it was at
        // the last render.
        readText: () => workbench.view.state.doc.toString(),
        tellPlace() {
          const { doc, selection } = workbench.view.state
          const { from, to, head } = selection.main
          const line = doc.lineAt(head)
          return from === to ? `The cursor stands in line ${line.number}: ${line.text}` : `Selected:\n${doc.sliceString(from, to)}`
        },
        insertPicture: picture => workbench.addPictures([picture]),
      }}
      onClose={() => workbench.store.change({ isAssistantOpen: false })}
    />
  )
}

function Status({ workbench }: { workbench: Workbench }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const { words, characters } = useStore(workbench.store, state => ({ words: state.words, characters: state.characters }))
  // Groups digits as the page's language does: 1234 becomes "1,234" in English and "1.234" in
  // German.
  const written = (count: number): string => count.toLocaleString(document.documentElement.lang)
  return (
    <>
      <SaveState work={workbench.work} />
      <StatusRoom />
      <span>{t('words', { count: written(words) })}</span>
      <span>{t('characters', { count: written(characters) })}</span>
    </>
  )
}

/**
 * Shows nothing while isStuck is false. Its role has screen readers announce the text without
 * interrupting the user, who can go on writing.
 */
function Notice({ workbench }: { workbench: Workbench }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const isStuck = useStore(workbench.store, state => state.isStuck)
  return (
    isStuck && (
      <p className="markdown-notice" role="status">
        {t('previewStuck')}
      </p>
    )
  )
}
