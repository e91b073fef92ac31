/*
 * Turns the state of the scan service into one message line, with a button where the reader can
 * agree, stop or try again. The service owns the state; the buttons just call it.
 */
import { useEffect } from 'react'
import { useStrings } from '../../../page/strings'
import { MessageLine, useStore } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'

/** What becomes of the text of a scan, where the service reads it. */
export function ScanLine({
  desk: {
    scans: { service },
  },
}: {
  desk: PdfDesk
}) {
  const t = useStrings(PDF_STRINGS)
  const { state } = useStore(service.store, snapshot => snapshot)
  useEffect(() => {
    // Coming back to the window asks the service to look again, since something may have changed
    // elsewhere meanwhile, such as signing in.
    const look = (): void => void service.lookAgain()
    addEventListener('focus', look)
    return () => removeEventListener('focus', look)
  }, [service])
  switch (state) {
    case 'asked':
      return <MessageLine button={{ label: t('scanSend'), onClick: () => service.agree() }}>{t('scanQuestion')}</MessageLine>
    case 'reading':
      return <MessageLine button={{ label: t('cancel'), onClick: () => service.stop() }}>{t('scanReading')}</MessageLine>
    case 'failed':
      return (
        <MessageLine isFailure button={{ label: t('tryAgain'), onClick: () => service.tryAgain() }}>
          {t('scanFailed')}
        </MessageLine>
      )
    case 'signed-out':
      return <MessageLine>{t('scansNotRead', { error: t('scansNeedService') })}</MessageLine>
    // Without a state there is nothing to tell, and the line takes no room.
    case undefined:
      return null
  }
}
