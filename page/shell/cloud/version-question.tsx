// The user opens a document that he has changed on this computer without sending it, and by now there is a newer version: which of the two.

import { useRef, useState, type ReactNode } from 'react'
import type { CloudOpenResult, WantedVersion } from '../../../main/service/records/cloud-documents'
import { Button, Dialog } from '../../ui'
import { useI18n } from '../strings'

type NewerVersion = Extract<CloudOpenResult, { status: 'newer-version' }>

interface VersionQuestion {
  /** Asks `open` for the document, and once more with the user's choice when there is one. */
  openVersion: <Answer extends { status: string }>(
    open: (wanted?: WantedVersion) => Promise<Answer | NewerVersion>,
  ) => Promise<Answer | NewerVersion>
  /** To be drawn. */
  question: ReactNode
}

export function useVersionQuestion(): VersionQuestion {
  const { t } = useI18n()
  const [asked, setAsked] = useState<NewerVersion & { answer: (wanted?: WantedVersion) => void }>()
  const own = useRef<HTMLButtonElement>(null)
  const choose = (versions: NewerVersion): Promise<WantedVersion | undefined> =>
    new Promise(resolve => {
      const answer = (wanted?: WantedVersion): void => {
        setAsked(undefined)
        resolve(wanted)
      }
      setAsked({ ...versions, answer })
    })
  return {
    openVersion: async open => {
      const opened = await open()
      const wanted = opened.status === 'newer-version' ? await choose(opened as NewerVersion) : undefined
      return wanted ? open(wanted) : opened
    },
    question: asked && (
      <Dialog
        title={t('ktUnsentTitle')}
        initialFocus={own}
        onClose={() => asked.answer()}
        actions={
          <>
            <Button onClick={() => asked.answer()}>{t('cancel')}</Button>
            <Button onClick={() => asked.answer('current')}>{t('ktUnsentNewer')}</Button>
            <Button ref={own} look="primary" onClick={() => asked.answer('own')}>
              {t('ktUnsentOwn')}
            </Button>
          </>
        }
      >
        {t('ktUnsentBody', { server: asked.serverVersion ?? '—', local: asked.localVersion ?? '—' })}
      </Dialog>
    ),
  }
}
