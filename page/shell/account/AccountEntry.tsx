// The foot of the sidebar: who is signed in, and the way to the settings.

import { ChevronsUpDown } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '../strings'
import { Spinner } from '../../ui'
import { SettingsDialog, type SettingsDialogProps } from '../settings/SettingsDialog'
import { useAccount } from './account'
import '../side-entry.css'
import './account-entry.css'

export function AccountEntry() {
  const { t } = useI18n()
  const { status, isWaiting } = useAccount()
  // Both whether the settings are open and where they begin: undefined means closed. It is also
  // the dialog's key, so a wish for another section builds the dialog anew, and `first` is taken
  // up again.
  const [section, setSection] = useState<SettingsDialogProps['first']>()
  // The settings can also be asked for from outside this button; the dialog then opens at the
  // section that was sent.
  useEffect(() => ruVadaze.onSettingsWanted(setSection), [])
  const { loggedIn, user } = status
  const email = user?.email ?? ''
  // The part before the @ stands for the name. Splitting an empty address gives an empty string,
  // not undefined, so || and not ?? is needed to reach the general word.
  const shown = loggedIn ? email.split('@')[0] || t('ktAccount') : t('ktSignIn')
  return (
    <>
      <button
        type="button"
        className="side-entry account-entry"
        // Whoever speaks to his computer says what he reads there.
        aria-label={`${shown}, ${t('settings')}`}
        aria-haspopup="dialog"
        aria-expanded={section !== undefined}
        data-tip={(loggedIn ? email : t('ktSignIn')) || undefined}
        onClick={() => setSection('account')}
      >
        <span className="account-badge" data-signed-in={loggedIn ? '' : undefined} aria-hidden>
          {isWaiting ? <Spinner /> : email.charAt(0).toUpperCase() || '?'}
        </span>
        <span className="side-text">{shown}</span>
        <ChevronsUpDown aria-hidden />
      </button>
      {section && <SettingsDialog key={section} first={section} onClose={() => setSection(undefined)} />}
    </>
  )
}
