// How far the pages are that are being made for a printer or a file.

import { useStrings } from '../../../../page/strings'
import { Button, Dialog } from '../../../../page/ui'
import { useStore } from '../../../shared'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'

/** Fewer are there at once. */
const LEAST_PAGES = 8

export function PrintingProgress({ desk: { editor, printing } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { done, total } = useStore(printing, snapshot => snapshot)
  if (total < LEAST_PAGES) return null
  // Once all are drawn, nobody knows how far the PDF made of them is.
  const areDrawn = done === total
  const stop = (): void => {
    printing.change({ done: 0, total: 0 })
    editor.api.stopPrinting()
  }
  return (
    <Dialog title={t('exportPdf')} onClose={stop} actions={<Button onClick={stop}>{t('stop')}</Button>}>
      <p role="status">{t('preparingPages', { page: Math.min(done + 1, total), pages: total })}</p>
      <progress value={areDrawn ? undefined : done} max={total} />
    </Dialog>
  )
}
