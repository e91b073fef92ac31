// The page of one PDF: its pages, and what opens beside and over them.

import { useEffect, useMemo, useState } from 'react'
import type { PdfApi } from '../../../bridge'
import type { PdfCommand } from '../../../main/pdf/host/channels'
import { useStrings } from '../../../page/strings'
import { ConfirmDialog, ToolbarGroup, ToolbarRoom } from '../../../page/ui'
import { AssistantSide } from '../../assistant'
import {
  CommandButton,
  EditorFrame,
  HistoryButtons,
  MessageLine,
  OpeningFrame,
  PasswordForm,
  ShortcutsDialog,
  WorkLine,
  focusWhenActive,
  runFromMenu,
  useStore,
} from '../../shared'
import { cleanText } from '../reading/selected-text'
import { PDF_STRINGS } from '../strings'
import { pdfCommands } from './commands'
import { CommentsPanel } from './CommentsPanel'
import type { PdfDesk } from './desk'
import { FindBar } from './FindBar'
import { LeftPanel } from './LeftPanel'
import { openPdf, type Opening } from './open-pdf-file'
import { PageColumn } from './PageColumn'
import { PdfStatus } from './PdfStatus'
import { SelectionBar } from './SelectionBar'
import './pdf-page.css'

export function PdfPage({ api }: { api: PdfApi }) {
  const t = useStrings(PDF_STRINGS)
  const [opening, setOpening] = useState<Opening>()
  useEffect(() => void openPdf(api, setOpening).then(setOpening), [api])
  if (opening?.state === 'open') return <OpenedPdf key={opening.desk.view.snapshot.version} desk={opening.desk} />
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
  return <OpeningFrame hasFailed={opening !== undefined} reason={opening?.reason} />
}

function OpenedPdf({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { api, name, view, work } = desk
  const commands = useMemo(() => pdfCommands(desk), [desk])
  const { left, right, finding, dialog, failure, signedChange } = useStore(view, state => ({
    left: state.left,
    right: state.right,
    finding: state.finding,
    dialog: state.dialog,
    failure: state.failure,
    signedChange: state.signedChange,
  }))
  const closeSide = (): void => view.change({ right: undefined })
  useEffect(() => focusWhenActive(focusPages), [])
  useEffect(() => {
    const answers: Record<PdfCommand, () => void> = {
      save: () => commands.save.run(),
      'save-as': () => void work.saveAs(),
      undo: () => runFromMenu('undo', commands.undo),
      redo: () => runFromMenu('redo', commands.redo),
      print: () => commands.print.run(),
      'zoom-in': () => commands['zoom-in'].run(),
      'zoom-out': () => commands['zoom-out'].run(),
      'zoom-reset': () => commands['zoom-100'].run(),
    }
    return api.onCommand(command => answers[command]())
  }, [api, commands, desk, work])
  return (
    <EditorFrame
      toolbar={
        <>
          <ToolbarGroup label={t('pages')}>
            <CommandButton command={commands.pages} hasWord />
            <CommandButton command={commands.outline} />
          </ToolbarGroup>
          <HistoryButtons undo={commands.undo} redo={commands.redo} />
          <ToolbarGroup label={t('mark')}>
            <CommandButton command={commands.highlight} />
            <CommandButton command={commands.underline} />
            <CommandButton command={commands.strike} />
            <CommandButton command={commands.note} />
          </ToolbarGroup>
          <ToolbarGroup label={t('print')}>
            <CommandButton command={commands.back} />
            <CommandButton command={commands.print} />
          </ToolbarGroup>
          <ToolbarRoom />
          <ToolbarGroup label={t('find')}>
            <CommandButton command={commands.comments} />
            <CommandButton command={commands.find} />
            <CommandButton command={commands.assistant} />
          </ToolbarGroup>
        </>
      }
      message={
        failure === undefined ? <WorkLine work={work} /> : <MessageLine isFailure>{t('printFailed', { error: failure })}</MessageLine>
      }
      side={
        right === 'comments' ? (
          <CommentsPanel desk={desk} onClose={closeSide} />
        ) : (
          right && <AssistantSide api={api} document={{ name, readText: () => wholeText(desk) }} onClose={closeSide} />
        )
      }
      status={<PdfStatus desk={desk} commands={commands} />}
      commands={commands}
      focusContent={focusPages}
    >
      {left && <LeftPanel desk={desk} name={left} />}
      <PageColumn desk={desk} />
      {finding > 0 && (
        <FindBar
          key={finding}
          desk={desk}
          onClose={() => {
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
            view.change({ signedChange: undefined })
            signedChange()
          }}
        >
          {t('signedText')}
        </ConfirmDialog>
      )}
      {dialog === 'shortcuts' && <ShortcutsDialog commands={commands} onClose={() => view.change({ dialog: undefined })} />}
    </EditorFrame>
  )
}

async function wholeText({ pdf, reader }: PdfDesk): Promise<string> {
  const pages: string[] = []
  for (let page = 0; page < pdf.pages.length; page++) {
    pages.push(`[Page ${page + 1}]\n${cleanText(await reader.ask<'readText'>({ do: 'readText', page }, 3))}`)
  }
  return pages.join('\n\n')
}

function focusPages(): void {
  document.querySelector<HTMLElement>('.pdf-column')?.focus({ preventScroll: true })
}
