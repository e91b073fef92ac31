// How far the pages are that are being made for a printer or a file.

import { useStrings } from '../../../../page/strings'
import { Button, Dialog } from '../../../../page/ui'
import { useStore } from '../../../shared'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../view/desk'

/** Fewer are there at once. */
const LEAST_PAGES = 8

export function PrintingProgress({ desk: { printing } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { done, total } = useStore(printing, snapshot => snapshot)
  if (total < LEAST_PAGES || done === total) return null
  const stop = (): void => printing.change({ done: 0, total: 0 })
  return (
    <Dialog title={t('exportPdf')} onClose={stop} actions={<Button onClick={stop}>{t('stop')}</Button>}>
      <p role="status">{t('preparingPages', { page: done + 1, pages: total })}</p>
      <progress value={done} max={total} />
    </Dialog>
  )
}
