// The line below the document: the page that is read, the view, the zoom.

import { useStrings } from '../../../page/strings'
import { Button, TextField } from '../../../page/ui'
import { CommandIcon, SaveState, StatusRoom, ZoomControl, useStore } from '../../shared'
import { PDF_STRINGS } from '../strings'
import type { PdfCommands } from './commands'
import type { PdfDesk } from './desk'

export function PdfStatus({ desk, commands }: { desk: PdfDesk; commands: PdfCommands }) {
  const t = useStrings(PDF_STRINGS)
  const zoom = useStore(desk.view, ({ shownZoom }) => shownZoom)
  return (
    <>
      <PageNumber desk={desk} />
      {desk.pdf.isProtected ? <span>{t('protectedFile')}</span> : <SaveState work={desk.work} />}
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

function PageNumber({ desk: { pdf, view } }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { page, isChoosingPage } = useStore(view, state => ({ page: state.page, isChoosingPage: state.isChoosingPage }))
  const total = pdf.pages.length
  const close = (): void => view.change({ isChoosingPage: false })
  if (!isChoosingPage) {
    return (
      <Button look="quiet" size="small" onClick={() => view.change({ isChoosingPage: true })}>
        {t('pageOf', { number: page + 1, total })}
      </Button>
    )
  }
  return (
    <TextField
      className="pdf-page-number"
      autoFocus
      inputMode="numeric"
      aria-label={t('goToPage')}
      defaultValue={page + 1}
      onFocus={event => event.target.select()}
      onBlur={close}
      onKeyDown={event => {
        if (event.key === 'Escape') close()
        if (event.key !== 'Enter') return
        const number = Number.parseInt(event.currentTarget.value, 10)
        if (number > 0) view.change({ goal: { page: Math.min(number, total) - 1 } })
        close()
      }}
    />
  )
}
