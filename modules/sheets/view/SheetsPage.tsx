// The page of one workbook: the bars, the sheet, and what opens beside and over it.

import { useEffect, useMemo, useRef, useState } from 'react'
import type { SheetsApi } from '../../../bridge'
import { getUiLang, htmlLang, numberSeparators } from '../../../common'
import type { WorkbookFile } from '../../../main/xlsx/contract'
import type { RecoveryAnswer, RecoveryOffer, SheetsCommand } from '../../../main/hosts/sheets/channels'
import type { FormatSettings } from '../../../main/xlsx/number-format'
import { useStrings } from '../../../page/strings'
import { Button, ConfirmDialog, Dialog, showMessage } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import {
  EditorFrame,
  OpeningFrame,
  WorkLine,
  ShortcutsDialog,
  answerMenu,
  focusWhenActive,
  keepKeysUntilActive,
  refuseKeys,
  usePageTitle,
  useStore,
} from '../../editor'
import { assistantDocument } from '../assistant/assistant-document'
import { FindBar } from '../features/finding/FindBar'
import { toggleMerge } from '../editing/contents'
import { FeatureDialog } from '../features/FeatureDialog'
import { FeaturePanel } from '../features/FeaturePanel'
import { PagePreview } from '../features/printing/PagePreview'
import { exportPdf, print } from '../features/printing/print-sheet'
import { refusalText } from '../saving/refusal-text'
import { SheetsSession } from '../saving/session'
import { SHEETS_STRINGS } from '../strings'
import { sheetsCommands, type SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'
import { createDesk } from './create-desk'
import { FormulaBar } from './FormulaBar'
import { MissingLine } from './MissingLine'
import { SheetCanvas } from './SheetCanvas'
import { errorNames, localFunction } from '../formula/local-writing'
import { SheetsStatus } from './SheetsStatus'
import { SheetsToolbar } from './SheetsToolbar'

/**
 * Takes one workbook from opening to editing. A session is made once and started in an effect, and
 * its store tells the stage. At 'open' the stage brings an editor, from which the desk is made and
 * from that the commands; before this, or after a failure, the opening frame is shown. An offer of
 * recovered work is asked about over either. In the open workbook the view store decides which
 * panel, dialog or find bar is drawn, and the menu bar is answered from the same commands, session
 * and entry.
 */
export function SheetsPage({ api }: { api: SheetsApi }) {
  const t = useStrings(SHEETS_STRINGS)
  // The function form runs on the first drawing only, and state is kept for as long as the page is
  // mounted. useMemo gives no such promise, and a second session would begin the work anew.
  const [session] = useState(
    () =>
      new SheetsSession({
        api,
        format: formatSettings,
        showError: showMessage,
        // The language is asked for when a refusal is told, as it can change after the session was
        // made.
        refusalText: refusal => refusalText(refusal, getUiLang()),
      }),
  )
  const { stage, offer } = useStore(session.store, snapshot => snapshot)
  // What start returns is the cleanup, run when the page goes away.
  useEffect(() => session.start(), [session])
  const editor = stage.kind === 'open' ? stage.editor : undefined
  // Undefined until there is an editor, then made anew only if session, editor or t changes. The
  // commands are built on the desk and therefore have to change with it.
  const desk = useMemo(() => editor && createDesk(session, editor, t), [session, editor, t])
  const commands = useMemo(() => desk && sheetsCommands(desk), [desk])

  return (
    <>
      {desk && commands ? (
        <OpenWorkbook desk={desk} commands={commands} />
      ) : (
        <OpeningFrame hasFailed={stage.kind === 'failed'} reason={stage.kind === 'failed' ? stage.message : undefined} />
      )}
      {offer && (
        <RecoveryQuestion
          offer={offer}
          onAnswer={answer => {
            keepKeysUntilActive()
            session.answerOffer(answer)
          }}
        />
      )}
    </>
  )
}

/** Enter, pressed too early, gives the work back. */
function RecoveryQuestion({ offer, onAnswer }: { offer: RecoveryOffer; onAnswer: (answer: RecoveryAnswer) => void }) {
  // Closing the dialog without a button counts as 'later', so it neither restores nor discards
  // anything.
  const restore = useRef<HTMLButtonElement>(null)
  // The function is the effect itself, so whatever cleanup it returns is run when the question
  // goes away.
  useEffect(refuseKeys, [])
  return (
    <Dialog
      title={offer.title}
      isMessage
      initialFocus={restore}
      onClose={() => onAnswer('later')}
      actions={
        <>
          <Button onClick={() => onAnswer('discard')}>{offer.discardLabel}</Button>
          <Button ref={restore} look="primary" onClick={() => onAnswer('restore')}>
            {offer.restoreLabel}
          </Button>
        </>
      }
    >
      <p>{offer.body}</p>
    </Dialog>
  )
}

/**
 * One settings object for each pair of language and date system, under a key such as 'de true'.
 * The same pair gets the same object every time, so it is built once and can be compared by
 * identity. Entries stay, but there can be no more than two for each language.
 */
const knownSettings = new Map<string, FormatSettings>()

/** The formats of the language that the page has now: the user can choose another while the workbook is open. */
function formatSettings({ date1904 = false }: WorkbookFile): FormatSettings {
  const locale = htmlLang(getUiLang())
  const key = `${locale} ${date1904}`
  let settings = knownSettings.get(key)
  if (!settings) {
    const truthWords = [localFunction('FALSE'), localFunction('TRUE')] as const
    // date1904 is put in only when it is true; otherwise the object has no such property.
    settings = { locale, separators: numberSeparators(), truthWords, errorNames: errorNames(), ...(date1904 && { date1904 }) }
    knownSettings.set(key, settings)
  }
  return settings
}

/** The menu bar offers what is here, and nothing else. */
function offerInMenu(api: SheetsApi, answers: Partial<Record<SheetsCommand, () => void>>): () => void {
  // The names offered are the keys of the answers, so no command can be offered without a function
  // behind it. Object.keys is typed as plain strings, hence the cast.
  api.reportCommands(Object.keys(answers) as SheetsCommand[])
  // The caller returns this from its effect, as the cleanup that ends the answering.
  return answerMenu(api, answers)
}

/** The pages lie over the cells: what is typed must not get there. */
function focusContent({ entry, view }: Desk): void {
  // The panel is read at the time of the call, not at the last drawing. If the preview is not in
  // the page yet, the focus stays where it is.
  if (view.snapshot.panel === 'page') document.querySelector<HTMLElement>('.page-preview')?.focus()
  else entry.focus()
}

/**
 * Lays the bars, side and dialogs around the sheet. A panel has the side before the assistant:
 * isAssistantOpen is left as it is meanwhile, so the assistant comes back when the panel closes.
 */
function OpenWorkbook({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const t = useStrings(SHEETS_STRINGS)
  const { session, editor, entry, view } = desk
  // finding is a number: 0 means no find bar, and any change from one positive number to another
  // is a new key, which replaces the bar by a fresh one.
  const { isAssistantOpen, dialog, panel, finding } = useStore(view, snapshot => snapshot)
  const { api } = editor
  const assistant = useMemo(() => assistantDocument(desk), [desk])
  usePageTitle(session.work)
  useEffect(() => focusWhenActive(() => entry.focus()), [entry])
  // 'save-as' and 'export-csv' commit the open entry first, so that the file holds what was just
  // typed, and do nothing if the commit is refused. The panel for print is read from the snapshot
  // when the command comes, so opening a panel does not require a new report to the menu.
  useEffect(
    () =>
      offerInMenu(api, {
        undo: () => commands.undo.run(),
        redo: () => commands.redo.run(),
        save: () => commands.save.run(),
        'save-as': () => entry.commit() && void session.work.saveAs(),
        'export-pdf': () => void exportPdf(desk),
        // What will be printed is seen first.
        print: () => (view.snapshot.panel === 'page' ? void print(desk) : commands.page.run()),
        'export-csv': () => entry.commit() && void session.exportText(),
      }),
    [api, editor, entry, commands, session, desk, view],
  )
  const closeDialog = (): void => {
    // The dialogs are all drawn from this one name, so clearing it closes whichever is open. The
    // entry then takes the focus that the dialog had.
    view.change({ dialog: undefined })
    entry.focus()
  }
  return (
    <EditorFrame
      toolbar={<SheetsToolbar desk={desk} commands={commands} />}
      message={
        <>
          <WorkLine work={session.work} />
          <MissingLine warnings={editor.file.record.warnings ?? []} />
          <FormulaBar desk={desk} />
        </>
      }
      side={
        panel ? (
          <FeaturePanel desk={desk} name={panel} />
        ) : (
          isAssistantOpen && <AssistantSide api={api} document={assistant} onClose={() => view.change({ isAssistantOpen: false })} />
        )
      }
      sideKind={panel ? 'panel' : 'other'}
      status={<SheetsStatus desk={desk} commands={commands} />}
      commands={commands}
      focusContent={() => focusContent(desk)}
    >
      <SheetCanvas desk={desk} commands={commands} />
      {panel === 'page' && <PagePreview desk={desk} />}
      {finding > 0 && (
        <FindBar
          key={finding}
          desk={desk}
          onClose={() => {
            view.change({ finding: 0 })
            entry.focus()
          }}
        />
      )}
      {dialog && <FeatureDialog desk={desk} name={dialog} onClose={closeDialog} />}
      {dialog === 'shortcuts' && <ShortcutsDialog commands={commands} onClose={closeDialog} />}
      {dialog === 'replace' && (
        <ConfirmDialog
          title={t('replaceContents')}
          cancelLabel={t('cancel')}
          confirmLabel={t('replace')}
          onCancel={closeDialog}
          onConfirm={() => {
            // Read from the snapshot at the moment of agreement and run before the dialog closes.
            // With nothing waiting there, the dialog just closes.
            view.snapshot.replacing?.()
            closeDialog()
          }}
        >
          <p>{t('replacesContents')}</p>
        </ConfirmDialog>
      )}
      {dialog === 'merge' && (
        <ConfirmDialog
          title={t('mergeCells')}
          cancelLabel={t('cancel')}
          confirmLabel={t('merge')}
          onCancel={closeDialog}
          onConfirm={() => {
            desk.turns.take(() => toggleMerge(editor))
            closeDialog()
          }}
        >
          <p>{t('mergeLoses')}</p>
        </ConfirmDialog>
      )}
    </EditorFrame>
  )
}
