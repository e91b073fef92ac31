// The page of one document: the bars, the document on its pages, and what opens over it.

import { useCallback, useEffect, useLayoutEffect, useMemo, useState, type ComponentType } from 'react'
import type { DocsApi } from '../../../bridge'
import type { DocsCommand } from '../../../main/hosts/docs/channels'
import { useStrings } from '../../../page/strings'
import { Opening, showMessage } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import {
  EditorFrame,
  Notice,
  PasswordForm,
  SaveState,
  ShortcutsDialog,
  StatusRoom,
  ZoomControl,
  answerMenu,
  focusWhenActive,
  hearZoomWheel,
  useStore,
  openLink,
} from '../../editor'
import { assistantDocument } from '../assistant'
import type { DocsEditor } from '../editing/editor'
import { hearNumberPresses } from '../editing/input/number-press'
import type { Engine } from '../engine/engine'
import { FormatPanel } from '../format/FormatPanel'
import { ControlChoices } from '../popovers/ControlChoices'
import { withFontHeights } from '../look/font-heights'
import { setDrawnWords } from '../look/words'
import { CitationPopover } from '../popovers/CitationPopover'
import { ContentsBar } from './ContentsBar'
import { InkLayer } from './InkLayer'
import { EquationPopover, ObjectPopover, useOpening } from '../popovers/ObjectPopover'
import { BookmarkPopover } from '../popovers/BookmarkPopover'
import { LinkPopover } from '../popovers/LinkPopover'
import { ReferencePopover } from '../popovers/ReferencePopover'
import { Margin, leaveMargin, marginWidth } from '../review/Margin'
import { Review, isReviewed } from '../desk/review'
import { EmptyReviewBar, ReviewBar } from '../review/ReviewBar'
import { DOCS_STRINGS } from '../strings'
import { DocsToolbar } from './DocsToolbar'
import { DocumentCanvas } from '../desk/DocumentCanvas'
import { DocumentLine } from './DocumentLine'
import { FindBar } from './FindBar'
import { StoryBar } from './StoryBar'
import { TextMenu } from './TextMenu'
import { WordCountDialog } from './WordCountDialog'
import { ZOOM_BOUNDS, createActions } from '../desk/actions'
import { docsCommands, menuCommands, type CommandParts, type DocsCommands } from '../desk/commands'
import type { DocsDesk } from '../desk/desk'
import { formatHere } from '../desk/format-here'
import { DocsSession } from '../desk/session'
import { SaveTemplateDialog } from '../templates/SaveTemplateDialog'
import { TemplatesDialog } from '../templates/TemplatesDialog'
import { createViewState, openGroup, type OpenDialog } from '../desk/view-state'

/**
 * At most one of these is open, as the view state holds a single name. Each gets the whole desk
 * and an onClose that clears the name, and a new name in OpenDialog won't compile until it has a
 * component here.
 */
const DIALOGS: Record<OpenDialog, ComponentType<DocsDesk & { onClose: () => void }>> = {
  link: LinkPopover,
  reference: ReferencePopover,
  bookmark: BookmarkPopover,
  citation: CitationPopover,
  equation: EquationPopover,
  object: ObjectPopover,
  'word-count': WordCountDialog,
  shortcuts: ShortcutsDialog,
  templates: TemplatesDialog,
  'save-template': SaveTemplateDialog,
}

/**
 * The session's stage decides what is drawn: a file goes to the canvas, which hands back an
 * editor, and from the editor the desk is made. Bars, dialogs and layers that need a desk wait for
 * it, while the frame, the message line and the notices can show without one.
 */
export function DocsPage({ api, engine }: { api: DocsApi; engine: Engine }) {
  const t = useStrings(DOCS_STRINGS)
  // Made in the initializer of useState so that one session lasts as long as the page. A later
  // change of api or engine doesn't make another.
  const [session] = useState(
    () =>
      new DocsSession({
        api,
        engine: withFontHeights(engine, api.fontMetrics),
        // Given as functions, so each word is looked up when it is needed and not when the session
        // is made.
        untitled: () => t('document'),
        someone: () => t('author'),
        damaged: name => t('damagedFile', { name }),
      }),
  )
  const { stage } = useStore(session.store, snapshot => snapshot)
  const [view] = useState(createViewState)
  // The value of finding is 0 while the find bar is closed. Any other positive number opens it and
  // serves as its key, so a changed number mounts a fresh bar.
  const { dialog, finding, side, isDark, isReviewing, isDrawing } = useStore(view, snapshot => snapshot)
  const [editor, setEditor] = useState<DocsEditor>()
  // Set during rendering, before the children below are rendered, and again on each render, so a
  // change of language reaches these words too.
  setDrawnWords({ picture: t('picture'), linkedPicture: t('linkedPicture'), object: t('object') })

  // The arrow returns what start gives back, which React then uses as the cleanup.
  useEffect(() => session.start(), [session])
  useEffect(() => {
    // Asks again each time the window gets the focus; void drops the promise, as nothing here
    // waits for it.
    const ask = (): void => void session.askAuthor()
    window.addEventListener('focus', ask)
    return () => window.removeEventListener('focus', ask)
  }, [session])
  // Also called with undefined when there is no editor any more. The desk then goes, and with it
  // all that is drawn from it.
  const onEditor = useCallback(
    (next: DocsEditor | undefined) => {
      session.setEditor(next)
      setEditor(next)
      // The user can type at once.
      if (next) focusWhenActive(() => next.view.focus())
    },
    [session],
  )
  // Nothing moves when the rest of the document is there.
  const onBeginning = useCallback(
    (beginning: DocsEditor | undefined) => {
      // The beginning is given to the session but not to setEditor, so no desk exists yet and
      // toolbar, status and dialogs stay away until the whole document has its editor.
      if (!beginning) return
      session.setBeginning(beginning)
      focusWhenActive(() => beginning.view.focus())
      if (!isReviewed(beginning)) return
      // Opens the review and leaves room for the margin already now, because doing so later would
      // shift the text under the reader. EmptyReviewBar holds the row until there is a desk.
      view.change({ isReviewing: true })
      leaveMargin(beginning, marginWidth(beginning))
    },
    [session, view],
  )
  // Built anew for another editor, so actions, review and format all speak of the same document. A
  // changed t also rebuilds it, since the actions keep the words they are given.
  const desk = useMemo(() => {
    if (!editor) return undefined
    const actions = createActions({ api, session, editor, view, showError: showMessage, words: t })
    const parts = { api, editor, session, actions, view, review: new Review(editor, view), format: formatHere(editor) }
    // Commands come last because they are made from the finished parts.
    return { ...parts, commands: docsCommands(parts) }
  }, [api, session, editor, view, t])
  // Whoever gets a document back sees at once what others say to it.
  useLayoutEffect(() => {
    // As a layout effect this runs before the browser paints, so the document isn't seen first
    // without its review.
    if (desk && desk.review.entries.length > 0) view.change({ isReviewing: true })
  }, [desk, view])
  useEffect(() => {
    // With no desk the menu is told of no commands, so it can't offer what has nothing to act on.
    const commands = desk ? menuCommands(desk) : {}
    api.reportMenuState({ commands: Object.keys(commands) as DocsCommand[], aiSidebar: side === 'assistant', darkCanvas: isDark })
    // The cleanup takes the old answers away before the effect runs with a new desk, side or
    // canvas colour.
    return answerMenu(api, commands)
  }, [api, desk, side, isDark])

  useEffect(() => {
    if (!editor) return undefined
    const zoomTo = (zoom: number): void => editor.setZoom(zoom)
    // Zoom is passed as a function that reads the snapshot, so a change of zoom needs no new
    // listener.
    return hearZoomWheel(editor.canvas, { zoom: () => editor.snapshot.zoom, zoomTo, range: ZOOM_BOUNDS })
  }, [editor])
  // Without an editor this returns undefined, which React takes as no cleanup.
  useEffect(() => editor && hearNumberPresses(editor.view.dom, () => openGroup(view, 'styles', 'numbering', false)), [editor, view])

  // While opening, the beginning may still be absent; file is then undefined and Opening is shown
  // in place of the canvas.
  const file = stage.kind === 'open' ? stage.file : stage.kind === 'opening' ? stage.beginning : undefined
  const Dialog = dialog && DIALOGS[dialog]
  const focusText = (): void => editor?.focus()
  return (
    <EditorFrame
      toolbar={desk && <DocsToolbar {...desk} />}
      rows={isReviewing && (desk ? <ReviewBar desk={desk} /> : <EmptyReviewBar />)}
      message={
        <DocumentLine api={api} session={session} editor={editor} onShowProtection={() => openGroup(view, 'document', 'protection')} />
      }
      side={
        (desk && side === 'format' && <FormatPanel desk={desk} />) ||
        (editor && side === 'assistant' && (
          <AssistantSide
            api={api}
            document={assistantDocument({ api, editor, name: session.title, view, t })}
            onClose={() => view.change({ side: undefined })}
          />
        ))
      }
      sideKind={side === 'format' ? 'panel' : 'other'}
      status={desk && <Status {...desk} />}
      commands={desk?.commands}
      focusContent={focusText}
    >
      {file && (
        <DocumentCanvas
          file={file}
          options={{
            // A function, so a title that changes later is read afresh, unlike the author below,
            // which is passed as a value.
            title: () => session.title,
            author: session.author,
            lostReference: () => t('lostReference'),
            copyImage: api.copyImage,
            openAddress: address => openLink(address, t),
            ...(stage.kind === 'opening' && { beginning: { save: () => void session.work.save() } }),
          }}
          isDark={isDark}
          onEditor={stage.kind === 'opening' ? onBeginning : onEditor}
        />
      )}
      {stage.kind === 'opening' && !file && <Opening />}
      {stage.kind === 'failed' && (
        <Notice isFailure>
          <h1>{t('cannotOpen')}</h1>
          <p>{stage.message}</p>
        </Notice>
      )}
      {stage.kind === 'password' && (
        <PasswordForm name={stage.name} error={stage.error} onPassword={password => session.openWithPassword(password)} />
      )}
      {editor && finding > 0 && <FindBar key={finding} editor={editor} onClose={() => view.change({ finding: 0 })} />}
      {desk && <Margin desk={desk} />}
      {desk && <StoryBar desk={desk} />}
      {desk && <ContentsBar desk={desk} />}
      {desk && isDrawing && <InkLayer desk={desk} />}
      {desk && <ObjectOpening desk={desk} />}
      {desk && <TextMenu desk={desk} />}
      {desk && <ControlChoices desk={desk} />}
      {desk && Dialog && <Dialog {...desk} onClose={() => view.change({ dialog: undefined })} />}
    </EditorFrame>
  )
}

/** A double click or Enter opens what the text only shows. */
function ObjectOpening({ desk }: { desk: DocsDesk }) {
  // A component of its own because hooks can't be called conditionally: the page mounts it once
  // there is a desk, and the hook can count on having one.
  useOpening(desk)
  return null
}

/** Where the user is, whether the work is saved, and how large the pages are shown. */
function Status({ editor, session, commands }: Pick<CommandParts, 'editor' | 'session'> & { commands: DocsCommands }) {
  const t = useStrings(DOCS_STRINGS)
  // Until isWhole is set the total is not shown: on page 3 the line gives the pages so far, and on
  // page 1 it gives nothing, as false renders as empty.
  const { page, pages, isWhole, zoom } = useStore(editor, snapshot => ({ ...snapshot.pages, zoom: snapshot.zoom }))
  const isRecording = useStore(editor, snapshot => snapshot.isRecording)
  return (
    <>
      <span>{isWhole ? t('pageOf', { page, pages }) : page > 1 && t('pagesSoFar', { page })}</span>
      <SaveState work={session.work} />
      {isRecording && <span>{t('changesTracked')}</span>}
      <StatusRoom />
      <ZoomControl
        zoom={zoom}
        smaller={commands['zoom-out']}
        larger={commands['zoom-in']}
        fits={[commands['zoom-100'], commands['zoom-page-width'], commands['zoom-whole-page']]}
      />
    </>
  )
}
