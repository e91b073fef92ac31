// The page of one presentation: the list of slides, the slide that is worked on, and what opens beside and over it.

import { useEffect, useMemo, useState } from 'react'
import type { SlidesApi } from '../../../bridge'
import type { SlidesCommand } from '../../../main/hosts/slides/channels'
import { useStrings, failureText } from '../../../page/strings'
import { Button } from '../../../page/ui'
import {
  EditorFrame,
  MessageLine,
  Notice,
  OpeningFrame,
  ShortcutsDialog,
  WorkLine,
  answerMenu,
  focusWhenActive,
  usePageTitle,
  useStore,
} from '../../editor'
import { DeckAssistant } from '../assistant/DeckAssistant'
import { focusCanvas } from '../canvas/held-input'
import { SlideCanvas } from './SlideCanvas'
import { saveByItself } from './autosave'
import { closeLayouts } from '../editing/layout-view'
import { openDeck } from '../editing/open-deck'
import { outputDeck } from '../editing/output'
import { AnimationPanel } from '../panel/AnimationPanel'
import { CommentsPanel } from '../panel/CommentsPanel'
import { FormatPanel } from '../panel/FormatPanel'
import { KeepInkDialog } from '../show/KeepInkDialog'
import { PresenterView } from '../show/PresenterView'
import { SlideShow } from '../show/SlideShow'
import { SLIDES_STRINGS } from '../strings'
import { slidesCommands, type SlidesCommands } from '../commands/commands'
import type { PanelName, SlidesDesk } from '../desk/desk'
import { DiagramDialog } from './DiagramDialog'
import { FindBar } from './FindBar'
import { FontsDialog, MissingFontsLine } from './Fonts'
import { LayoutList } from './LayoutList'
import { NotesField } from './NotesField'
import { PrintDialog } from './PrintDialog'
import { SlideList } from './SlideList'
import { SlidesStatus } from './SlidesStatus'
import { SlidesToolbar } from './SlidesToolbar'
import './slides-page.css'

/**
 * Opens the deck and shows a frame until there is a desk. The part that needs a desk is a
 * component of its own, so its hooks never have to deal with a missing one.
 */
export function SlidesPage({ api }: { api: SlidesApi }) {
  const t = useStrings(SLIDES_STRINGS)
  // Undefined while the deck is being opened, null when that has failed or given nothing, and the
  // desk once it is there. The frame tells the first two apart by comparing with null.
  const [desk, setDesk] = useState<SlidesDesk | null>()
  const [reason, setReason] = useState<string>()
  useEffect(() => {
    const fail = (error: unknown): void => {
      setReason(failureText(error))
      setDesk(null)
    }
    // An opening that gives nothing is turned into null, because undefined would go on looking
    // like an opening under way. The frame then shows a failure without a reason, while a rejected
    // promise brings its reason along.
    openDeck(api).then(opened => setDesk(opened ?? null), fail)
  }, [api])
  // Kept between renders, since the effect that answers the menu depends on the commands and would
  // otherwise register anew each time. Without a desk the result is undefined or null, which is
  // why both are checked below.
  const commands = useMemo(() => desk && slidesCommands(desk, t), [desk, t])
  if (desk && commands) return <OpenedDeck desk={desk} commands={commands} />
  return <OpeningFrame hasFailed={desk === null} reason={reason} />
}

/**
 * Lays out the page from two stores. The view says what is open: panel, dialog, find bar, show.
 * The editor says what the deck has and whether its layouts are being edited. Parts are closed by
 * writing to the view, and the next render leaves them out.
 */
function OpenedDeck({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const { api, editor, view, work } = desk
  const { panel, dialog, hasNotes, finding, showFrom, stopAssistant } = useStore(view, snapshot => snapshot)
  // A set parts means that the layouts are being edited. The list of slides then gives way to that
  // of layouts, and the notes are hidden.
  const { hasSlides, lacksSlides, lacksMedia, lacksContent, isOnLayouts } = useStore(editor.store, ({ deck, slideId, parts }) => ({
    hasSlides: slideId !== undefined,
    lacksSlides: deck.lacksSlides,
    lacksMedia: deck.lacksMedia,
    lacksContent: deck.lacksContent,
    isOnLayouts: parts !== undefined,
  }))
  usePageTitle(work)
  useEffect(() => focusWhenActive(focusCanvas), [])
  // What saveByItself returns is the cleanup, so the saving for one desk ends before that for
  // another begins.
  useEffect(() => saveByItself(desk), [desk])
  useEffect(() => {
    /** Their keys are pressed by presenters too, who want no dialog before the audience, and no edit undone behind the slide. */
    const outsideShow = (run: () => void) => () => {
      // Read when the key is pressed, not when the answers are registered. So a show that starts
      // or ends needs no new registration.
      if (view.snapshot.showFrom === undefined) run()
    }
    // Partial, as a command of the menu may go without an answer here. Most lead to the command
    // that the buttons use too, so both ways do the same.
    const answers: Partial<Record<SlidesCommand, () => void>> = {
      undo: outsideShow(() => commands.undo.run()),
      redo: outsideShow(() => commands.redo.run()),
      // Not wrapped in outsideShow, like the exports and the zoom, so it is answered during a show
      // as well.
      save: () => commands.save.run(),
      'save-as': () => void work.saveAs(),
      'export-pdf': () => commands['export-pdf'].run(),
      'export-images': () => commands['export-images'].run(),
      print: outsideShow(() => commands.print.run()),
      'zoom-in': () => commands['zoom-in'].run(),
      'zoom-out': () => commands['zoom-out'].run(),
      'zoom-reset': () => commands['zoom-100'].run(),
    }
    // The returned cleanup takes the old answers back before new ones are registered for other
    // commands or another desk.
    return answerMenu(api, answers)
  }, [api, commands, view, work])
  // The view has one field for the dialog, so opening one replaces another, and clearing it closes
  // whichever is open.
  const closeDialog = (): void => view.change({ dialog: undefined })
  return (
    <>
      <EditorFrame
        toolbar={<SlidesToolbar desk={desk} commands={commands} />}
        message={
          <>
            <WorkLine work={work} />
            {lacksSlides && <MessageLine>{t('lacksSlides')}</MessageLine>}
            {lacksMedia && <MessageLine>{t('lacksMedia')}</MessageLine>}
            {lacksContent && <MessageLine>{t('lacksContent')}</MessageLine>}
            <MissingFontsLine api={api} />
          </>
        }
        side={panel && <Side desk={desk} commands={commands} name={panel} />}
        sideKind={panel === 'format' || panel === 'animation' ? 'tools' : 'other'}
        status={<SlidesStatus desk={desk} commands={commands} />}
        commands={commands}
        focusContent={focusCanvas}
      >
        {isOnLayouts ? <LayoutList desk={desk} /> : <SlideList desk={desk} commands={commands} />}
        <div className="slide-desk">
          {isOnLayouts && (
            <div className="slide-desk-message">
              {t('editingLayouts')}
              <Button size="small" onClick={() => closeLayouts(desk)}>
                {t('done')}
              </Button>
            </div>
          )}
          {stopAssistant && (
            <div className="slide-desk-message" role="status">
              {t('assistantChanges')}
              <Button size="small" onClick={stopAssistant}>
                {t('stop')}
              </Button>
            </div>
          )}
          <div inert={stopAssistant !== undefined}>
            {hasSlides ? <SlideCanvas desk={desk} commands={commands} /> : <Notice>{t('noSlides')}</Notice>}
            {hasNotes && hasSlides && !isOnLayouts && <NotesField desk={desk} />}
          </div>
        </div>
        {finding > 0 && (
          <FindBar
            key={finding}
            desk={desk}
            onClose={() => {
              // Zero means closed. A number above zero is also the key of the bar, so going from 1
              // to 2 mounts a fresh bar instead of keeping the old one with its state.
              view.change({ finding: 0 })
              // The field that had the keyboard disappears with the bar, so the keyboard is given
              // back to the slide.
              focusCanvas()
            }}
          />
        )}
        {showFrom === undefined && <KeepInkDialog desk={desk} />}
        {dialog === 'shortcuts' && <ShortcutsDialog commands={commands} onClose={closeDialog} />}
        {dialog === 'fonts' && <FontsDialog api={api} onClose={closeDialog} />}
        {dialog === 'diagram' && <DiagramDialog desk={desk} onClose={closeDialog} />}
        {dialog === 'print' && (
          <PrintDialog
            desk={desk}
            onClose={closeDialog}
            onPrint={options => {
              // The dialog goes before the output starts. Printing itself is handed over as a
              // function, so outputDeck decides when it begins.
              closeDialog()
              void outputDeck(desk, 'print', () => api.print(options))
            }}
          />
        )}
      </EditorFrame>
      {showFrom !== undefined && <RunningShow desk={desk} first={showFrom} />}
    </>
  )
}

/** With one screen it simply runs, also for who wants to see his notes. */
function RunningShow({ desk, first }: { desk: SlidesDesk; first: string }) {
  // Taken for granted until the presenter view reports that there is none. The plain show then
  // starts from the same slide. The state goes when the show ends, so the next show tries the
  // presenter view again.
  const [hasScreen, setScreen] = useState(true)
  const isPresented = desk.view.snapshot.hasPresenterView && hasScreen
  return isPresented ? (
    <PresenterView desk={desk} first={first} onNoScreen={() => setScreen(false)} />
  ) : (
    <SlideShow desk={desk} first={first} />
  )
}

interface SideProps {
  desk: SlidesDesk
  commands: SlidesCommands
  name: PanelName
}

/**
 * The panels share one way to close: clearing the name in the view, which takes the whole side
 * away. A new panel name needs a case here, or the side stays empty.
 */
function Side({ desk, commands, name }: SideProps) {
  const close = (): void => desk.view.change({ panel: undefined })
  switch (name) {
    case 'format':
      return <FormatPanel desk={desk} commands={commands} onClose={close} />
    case 'animation':
      return <AnimationPanel desk={desk} onClose={close} />
    case 'comments':
      return <CommentsPanel desk={desk} onClose={close} />
    case 'assistant':
      return <DeckAssistant desk={desk} onClose={close} />
  }
}
