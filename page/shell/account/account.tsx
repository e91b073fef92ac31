// Who is signed in to the service, for every part of the page: it is asked once and told of changes. Whatever needs a signed-in user
// calls `requestSignIn`; the provider shows how the sign-in goes.

import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react'
import type { KestroLoginEvent, KestroLoginResult } from '../../../main/service/channels'
import { SignInDialog, type SignInState } from './SignInDialog'

export interface Account {
  status: KestroLoginResult
  /** A sign-in waits for the user. */
  isWaiting: boolean
  requestSignIn: () => void
}

const SIGNED_OUT: KestroLoginResult = { loggedIn: false }

const AccountContext = createContext<Account>({ status: SIGNED_OUT, isWaiting: false, requestSignIn: () => undefined })

export function useAccount(): Account {
  return useContext(AccountContext)
}

export function AccountProvider({ children }: { children: ReactNode }) {
  const status = useStatus()
  const [signIn, setSignIn] = useState<SignInState>()
  useEffect(
    // What arrives after the user has closed the dialog must not open it again.
    () => kestroAccount.onLoginEvent(event => setSignIn(known => known && stateAfter(known, event))),
    [],
  )
  const isWaiting = signIn !== undefined && !signIn.error && !signIn.deviceLimit
  const account = useMemo(() => {
    const requestSignIn = (): void => {
      setSignIn({})
      kestroAccount.login().catch((error: unknown) => {
        console.error('The sign-in could not be started.', error)
        setSignIn({ error: 'failed' })
      })
    }
    return { status, isWaiting, requestSignIn }
  }, [status, isWaiting])
  const cancel = (): void => {
    setSignIn(undefined)
    void kestroAccount.cancelLogin()
  }
  return (
    <AccountContext value={account}>
      {children}
      {signIn && (
        <SignInDialog
          signIn={signIn}
          onOpenAgain={() => void kestroAccount.reopenLoginUrl()}
          onRetry={account.requestSignIn}
          onClose={cancel}
        />
      )}
    </AccountContext>
  )
}

function useStatus(): KestroLoginResult {
  const [status, setStatus] = useState(SIGNED_OUT)
  useEffect(() => {
    let isAnswerNews = true
    const change = (next: KestroLoginResult): void => {
      isAnswerNews = false
      setStatus(next)
    }
    const ends = [
      kestroAccount.onLoginEvent(event => event.phase === 'success' && change({ loggedIn: true, user: event.user })),
      kestroAccount.onSignedOut(() => change(SIGNED_OUT)),
    ]
    kestroAccount.authStatus().then(
      answer => isAnswerNews && setStatus(answer),
      (error: unknown) => console.error('The account is not known.', error),
    )
    return () => {
      isAnswerNews = false
      for (const end of ends) end()
    }
  }, [])
  return status
}

/** Nothing when the sign-in is over. */
function stateAfter(known: SignInState, event: KestroLoginEvent): SignInState | undefined {
  switch (event.phase) {
    case 'browser-opened':
      return { userCode: event.userCode, host: URL.canParse(event.verificationUri) ? new URL(event.verificationUri).host : undefined }
    case 'device-limit':
      return { ...known, deviceLimit: event }
    case 'error':
      return { ...known, error: event.code }
    case 'success':
      return undefined
    default:
      return known
  }
}
