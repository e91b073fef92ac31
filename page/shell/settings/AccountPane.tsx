import { useState } from 'react'
import { failureText } from '../../strings'
import { useI18n } from '../strings'
import { Button, showMessage } from '../../ui'
import { useAccount } from '../account/account'
import { ScanSetting } from './ScanSetting'
import { ServerSetting, useServerAddress } from './ServerSetting'
import { SettingsRow } from './SettingsRow'

export function AccountPane({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const { status, isWaiting, requestSignIn } = useAccount()
  const [isSigningOut, setSigningOut] = useState(false)
  const server = useServerAddress()
  const signIn = async (): Promise<void> => {
    // Whoever has typed another address means to sign in there.
    if (server.isChanged && !(await server.save())) return
    onClose()
    requestSignIn()
  }
  const signOut = async (): Promise<void> => {
    setSigningOut(true)
    try {
      await kestroAccount.logout()
    } catch (error) {
      showMessage(failureText(error))
    }
    setSigningOut(false)
  }
  return (
    <>
      <SettingsRow label={t('setEmail')} hint={t(status.loggedIn ? 'ktDevicesHint' : 'ktSignInPrompt')}>
        {status.loggedIn ? status.user?.email : t('setNotLoggedIn')}
      </SettingsRow>
      <ScanSetting />
      <ServerSetting server={server} />
      <div className="settings-foot">
        {status.loggedIn || isSigningOut ? (
          <Button look="quiet" tone="danger" disabled={isSigningOut} onClick={() => void signOut()}>
            {t(isSigningOut ? 'ktSigningOut' : 'ktSignOut')}
          </Button>
        ) : (
          <Button look="primary" disabled={server.isSaving} onClick={() => void signIn()}>
            {t(isWaiting ? 'waitingShort' : 'ktSignIn')}
          </Button>
        )}
      </div>
    </>
  )
}
