// The page of one PDF: its pages, and what opens beside and over them.

import { useEffect, useMemo, useState } from 'react'
import type { PdfApi } from '../../../bridge'
import type { PdfCommand } from '../../../main/hosts/pdf/channels'
import { useStrings } from '../../../page/strings'
import { ConfirmDialog, Dialog, Spinner } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import {
  EditorFrame,
  MessageLine,
  OpeningFrame,
  PasswordForm,
  ShortcutsDialog,
  WorkLine,
  answerMenu,
  focusWhenActive,
  usePageTitle,
  useStore,
} from '../../editor'
import { assistantDocument } from '../assistant/assistant-document'
import type { Beginning } from '../reading/begin-opening'
import { PDF_STRINGS } from '../strings'
import { useDrawingClipboard } from './clipboard'
import { HAS_TWO_PANELS, finishWriting, pdfCommands } from '../commands/commands'
import { CommentsPanel } from '../comments/CommentsPanel'
import { finishNote } from '../desk/finish-note'
import type { PdfDesk } from '../desk/desk'
import { DocumentMenu, type MenuPlace } from '../column/DocumentMenu'
import { FindBar } from './FindBar'
import { focusPages } from '../desk/focus-pages'
import { untilFieldsInSight } from '../selection/next-field'
import { FontLine } from './FontLine'
import { openPdf, type Opening } from '../desk/open-pdf-file'
import { OutlinePanel } from './OutlinePanel'
import { PageDialogs } from '../pages/PageDialogs'
import { PagesPanel } from '../pages/PagesPanel'
import { PageColumn } from '../column/PageColumn'
import { PdfStatus } from './PdfStatus'
import { PdfToolbar } from './PdfToolbar'
import { ScanLine } from './ScanLine'
import { SelectionBar } from './SelectionBar'
import { SignDialog } from '../signing/SignDialog'
import { selectFound } from '../selection/text-selection'
import './pdf-page.css'

/**
 * Runs the opening as a small state machine. While nothing is known yet, the opening frame shows;
 * a protected file gets the password form, whose answer becomes the next state; an open one hands
 * its desk to OpenedPdf.
 */
export function PdfPage({ api, beginning }: { api: PdfApi; beginning: Beginning }) {
  const t = useStrings(PDF_STRINGS)
  const [opening, setOpening] = useState<Opening>()
  // openPdf receives the setter as well as having its final result stored, so it can report
  // further states on its own.
  useEffect(() => void openPdf(api, beginning, setOpening).then(setOpening), [api, beginning])
  // A desk with another edition remounts everything below, so local state such as an open menu
  // does not carry over from the earlier desk.
  if (opening?.state === 'open') return <OpenedPdf key={opening.desk.edition} desk={opening.desk} />
  if (opening?.state === 'protected') {
    const { name, isRefused, tryPassword } = opening
    return (
      <EditorFrame>
        <PasswordForm
          name={name}
          error={isRefused ? t('wrongPassword') : undefined}
          onPassword={async password => setOpening(await tryPassword(password))}
        />
      </EditorFrame>
    )
  }
  // Reached with no opening yet, which is still waiting, or with a state that is neither open nor
  // protected, which counts as failed. A damaged file gets its own words instead of the reason.
  return <OpeningFrame hasFailed={opening !== undefined} reason={opening?.isDamaged ? t('damagedFile') : opening?.reason} />
}

/**
 * Lays out one open document around its desk. Which panels, dialogs and bars appear is read from
 * the view store, so toolbar, commands and menu can open them without knowing this component. Only
 * the place of the context menu is local state.
 */
function OpenedPdf({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { api, view, work } = desk
  // Kept for the life of the desk: the menu effect below depends on this object and would register
  // its answers anew at each render otherwise.
  const commands = useMemo(() => pdfCommands(desk), [desk])
  const assistant = useMemo(() => assistantDocument(desk), [desk])
  const { left, right, finding, dialog, failure, signedChange, isChangingPages } = useStore(view, state => ({
    left: state.left,
    right: state.right,
    finding: state.finding,
    dialog: state.dialog,
    failure: state.failure,
    signedChange: state.signedChange,
    isChangingPages: state.isChangingPages,
  }))
  const [menu, setMenu] = useState<MenuPlace>()
  useDrawingClipboard(desk)
  // Shared by both right panels. The note being written is finished before its panel goes away.
  const closeSide = (): void => {
    finishNote()
    view.change({ right: undefined })
  }
  usePageTitle(work)
  // In a form that may be filled in, the focus waits until the fields are in sight; any other
  // document gets it at once.
  useEffect(() => {
    if (desk.pdf.isForm && !desk.pdf.isProtected) void untilFieldsInSight(desk).then(() => focusWhenActive(focusPages))
    else focusWhenActive(focusPages)
  }, [desk])
  useEffect(() => {
    // When the window no longer has room for two panels, the right one stays and the left one
    // gives way. The page grid ends with it. With no right panel open, nothing changes.
    const closeOne = (): void => {
      if (!HAS_TWO_PANELS.matches && view.snapshot.right) view.change({ left: undefined, isGrid: false })
    }
    HAS_TWO_PANELS.addEventListener('change', closeOne)
    return () => HAS_TWO_PANELS.removeEventListener('change', closeOne)
  }, [view])
  useEffect(() => {
    // The Record type makes the compiler demand an answer for each PdfCommand, so a new menu
    // command cannot be forgotten here. Most answers go through the same commands as the toolbar.
    const answers: Record<PdfCommand, () => void> = {
      save: () => commands.save.run(),
      'save-as': () => {
        // Saving as has no command behind it here, so it first waits for unfinished writing
        // itself; called directly, saveAs could miss the text still being typed.
        void finishWriting(desk).then(() => work.saveAs())
      },
      undo: () => commands.undo.run(),
      redo: () => commands.redo.run(),
      print: () => commands.print.run(),
      'zoom-in': () => commands['zoom-in'].run(),
      'zoom-out': () => commands['zoom-out'].run(),
      'zoom-reset': () => commands['zoom-100'].run(),
    }
    // What answerMenu returns serves as the effect's cleanup, run before the answers are
    // registered again or when the document closes.
    return answerMenu(api, answers)
  }, [api, commands, desk, work])
  return (
    <EditorFrame
      toolbar={<PdfToolbar desk={desk} commands={commands} />}
      message={
        failure === undefined ? (
          <>
            <WorkLine work={work} />
            <ScanLine desk={desk} />
            <FontLine desk={desk} />
            {desk.pdf.isDynamicForm && <MessageLine>{t('dynamicForm')}</MessageLine>}
          </>
        ) : (
          <MessageLine isFailure>{t(failure.text, { error: 'reason' in failure ? t(failure.reason) : failure.error })}</MessageLine>
        )
      }
      side={
        right === 'comments' ? (
          <CommentsPanel desk={desk} onClose={closeSide} />
        ) : (
          right && <AssistantSide api={api} document={assistant} onClose={closeSide} />
        )
      }
      status={<PdfStatus desk={desk} commands={commands} />}
      commands={commands}
      focusContent={focusPages}
    >
      {left === 'pages' && <PagesPanel desk={desk} commands={commands} />}
      {left === 'outline' && <OutlinePanel desk={desk} />}
      <PageColumn desk={desk} onMenu={setMenu} />
      {menu && <DocumentMenu desk={desk} commands={commands} place={menu} onClose={() => setMenu(undefined)} />}
      {finding > 0 && (
        <FindBar
          key={finding}
          desk={desk}
          onClose={() => {
            // The found words are turned into a selection while the search is still on; setting
            // finding to 0 then unmounts the bar, and the pages take the focus it leaves behind.
            // Any number above 0 keeps the bar open, and a different number remounts it through
            // its key.
            selectFound(desk)
            view.change({ finding: 0 })
            focusPages()
          }}
        />
      )}
      <SelectionBar desk={desk} commands={commands} />
      {signedChange && (
        <ConfirmDialog
          title={t('signedTitle')}
          cancelLabel={t('cancel')}
          confirmLabel={t('changeAnyway')}
          onCancel={() => view.change({ signedChange: undefined })}
          onConfirm={() => {
            // The question is cleared first and the held change run after, so that a question the
            // change itself raises would not be wiped out. The function is still at hand, since
            // this render captured it.
            view.change({ signedChange: undefined })
            signedChange()
          }}
        >
          {t('signedText')}
        </ConfirmDialog>
      )}
      {isChangingPages && (
        <Dialog title={t('changingPages')} onClose={() => undefined}>
          <Spinner />
        </Dialog>
      )}
      {dialog === 'sign' && <SignDialog desk={desk} />}
      <PageDialogs desk={desk} />
      {dialog === 'shortcuts' && <ShortcutsDialog commands={commands} onClose={() => view.change({ dialog: undefined })} />}
    </EditorFrame>
  )
}
