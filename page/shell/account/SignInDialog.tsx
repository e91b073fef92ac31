// While the user approves this computer in the browser: the code to compare, and what has gone wrong.

import { BUILD_BRAND } from '../../../common'
import type { KestroLoginErrorCode } from '../../../main/service/channels'
import { useI18n, type ShellKey } from '../strings'
import { Button, Dialog, Spinner } from '../../ui'
import './sign-in-dialog.css'

/** How far a sign-in has come. */
export interface SignInState {
  /** Known once the browser is open. */
  userCode?: string
  /** Where the user approves; nothing when the service gave no web address. */
  host?: string
  /**
   * Set when the limit of devices stands in the way; `limit` is null when no number is known. It
   * takes the place of the waiting line, but an error goes before it.
   */
  deviceLimit?: { limit: number | null }
  error?: KestroLoginErrorCode
}

export interface SignInDialogProps {
  signIn: SignInState
  onOpenAgain: () => void
  onRetry: () => void
  onClose: () => void
}

/**
 * A Record over the whole union: a new error code does not compile until it has its text.
 */
const ERRORS: Record<KestroLoginErrorCode, ShellKey> = {
  denied: 'ktErrDenied',
  expired: 'ktErrExpired',
  network: 'ktErrNetwork',
  unsupported: 'ktErrUnsupported',
  failed: 'ktErrGeneric',
}

/**
 * Keeps no state of its own; `signIn` decides what is seen. Before there is a code, only the
 * waiting line and the way out are shown. With a code the browser can be opened again, and after
 * an error that button gives way to the one for trying again, while the code stays in sight.
 */
export function SignInDialog({ signIn, onOpenAgain, onRetry, onClose }: SignInDialogProps) {
  const { t } = useI18n()
  // The default holds only when `host` is undefined. It cuts the scheme up to and with "://" from
  // the web app's address and leaves the rest as it is, a path included.
  const { userCode, host = BUILD_BRAND.webAppUrl.replace(/^\w+:\/\//, ''), error } = signIn
  return (
    <Dialog
      title={t('ktDeviceTitle')}
      isMessage
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{t('ktDeviceCancel')}</Button>
          {error && (
            <Button look="primary" onClick={onRetry}>
              {t('ktRetry')}
            </Button>
          )}
          {!error && userCode && <Button onClick={onOpenAgain}>{t('ktDeviceOpenAgain')}</Button>}
        </>
      }
    >
      {userCode && (
        <>
          <p>{t('ktDeviceBody', { url: host })}</p>
          <dl className="sign-in-code">
            <dt>{t('ktDeviceCodeLabel')}</dt>
            <dd>{userCode}</dd>
          </dl>
        </>
      )}
      {error ? (
        <p role="alert" className="sign-in-error">
          {t(ERRORS[error])}
        </p>
      ) : (
        <Waiting deviceLimit={signIn.deviceLimit} />
      )}
    </Dialog>
  )
}

/**
 * Waiting is a status, which a screen reader tells when it is idle; the limit is an alert, which
 * interrupts.
 */
function Waiting({ deviceLimit }: Pick<SignInState, 'deviceLimit'>) {
  const { t } = useI18n()
  if (!deviceLimit) {
    return (
      <p role="status" className="sign-in-waiting">
        <Spinner />
        {t('ktDeviceWaiting')}
      </p>
    )
  }
  const { limit } = deviceLimit
  // The test is for null, so a limit of 0 is still told as a number.
  return (
    <p role="alert" className="sign-in-error">
      {limit === null ? t('ktDeviceLimit') : t('ktDeviceLimitCount', { limit })}
    </p>
  )
}
