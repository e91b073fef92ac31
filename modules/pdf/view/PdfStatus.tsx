// The line below the document: the page that is read, the view, the zoom.

import { useStrings } from '../../../page/strings'
import { Button, TextField } from '../../../page/ui'
import { CommandIcon, SaveState, StatusRoom, ZoomControl, useStore } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { PdfCommands } from '../commands/commands'
import type { PdfDesk } from '../desk/desk'
import { TOOLS } from '../desk/tools'
import { useWantedPages } from '../desk/wanted-pages'

/**
 * Puts the page number, the save state or a protection notice, the tool hint and the zoom in one
 * row. The zoom shown is the view's shownZoom; changing it is left to the commands.
 */
export function PdfStatus({ desk, commands }: { desk: PdfDesk; commands: PdfCommands }) {
  const t = useStrings(PDF_STRINGS)
  const zoom = useStore(desk.view, ({ shownZoom }) => shownZoom)
  return (
    <>
      <PageNumber desk={desk} />
      {desk.pdf.isProtected ? <span>{t('protectedFile')}</span> : <SaveState work={desk.work} />}
      <StatusRoom />
      <ToolHint desk={desk} />
      <StatusRoom />
      <CommandIcon command={commands['turn-view']} />
      <CommandIcon command={commands['two-pages']} />
      <ZoomControl
        zoom={zoom}
        smaller={commands['zoom-out']}
        larger={commands['zoom-in']}
        fits={[commands['zoom-100'], commands['zoom-width'], commands['zoom-page']]}
      />
    </>
  )
}

/** Says what a click does. Screen readers hear it when another tool is taken. */
function ToolHint({ desk: { view } }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  // A picture being placed overrides the tool's own hint, and the page grid overrides both. A tool
  // without a hint leaves the status element empty but present, so that later changes to it are
  // announced.
  const { tool, isGrid, placing } = useStore(view, state => ({ tool: state.tool, isGrid: state.isGrid, placing: state.placing }))
  // Stamps and pictures belong into no field.
  const hint = placing?.look.kind === 'picture' ? 'hintTick' : TOOLS[tool].hint
  return (
    <span className="pdf-hint" role="status">
      {isGrid ? t('hintPages') : hint && `${t(hint)} ${t('escEnds')}`}
    </span>
  )
}

/**
 * Switches between a button with the page number and a field for typing one. The flag lives in the
 * view store, so other code can open the field too.
 */
function PageNumber({ desk }: { desk: PdfDesk }) {
  const { view } = desk
  const pages = useWantedPages(desk)
  const t = useStrings(PDF_STRINGS)
  const { page, isChoosingPage } = useStore(view, state => ({ page: state.page, isChoosingPage: state.isChoosingPage }))
  const total = pages.length
  // The position among the wanted pages, not the page's own index: with pages 4, 0, 2 in that
  // order, page 0 is number 2. A page not among them gives 0.
  const number = pages.findIndex(wanted => wanted.page === page) + 1
  const close = (): void => view.change({ isChoosingPage: false })
  if (!isChoosingPage) {
    return (
      <Button look="quiet" size="small" onClick={() => view.change({ isChoosingPage: true })}>
        {t('pageOfTotal', { number, total })}
      </Button>
    )
  }
  return (
    <TextField
      className="pdf-page-number"
      autoFocus
      inputMode="numeric"
      aria-label={t('goToPage')}
      defaultValue={number}
      onFocus={event => event.target.select()}
      onBlur={close}
      onKeyDown={event => {
        if (event.key === 'Escape') close()
        if (event.key !== 'Enter') return
        // An empty or wordy input gives NaN, which fails the test below, so the field closes
        // without moving.
        const typed = Number.parseInt(event.currentTarget.value, 10)
        // Numbers past the end go to the last page: of 10 pages, 99 becomes index 9. The goal
        // carries the page's own index, looked up from its position.
        if (typed > 0) view.change({ goal: { page: pages[Math.min(typed, total) - 1]!.page } })
        close()
      }}
    />
  )
}
