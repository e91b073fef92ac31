// What the user can have done with a subject: checks, decisions about flags, and its report as a file.

import { useCallback, useRef } from 'react'
import type { RegistryLimits } from '../../../../main/service/records/limits'
import type { RegistryFlag } from '../../../../main/service/records/registry'
import type { RegistryRunInput } from '../../../../main/service/registry/channels'
import { showToast } from '../../patterns'
import { answerOf, outcomeOf } from '../../requests'
import { useI18n } from '../../strings'
import { CERTIDAO_ISSUES, problemOf } from '../problems'
import type { SavedReport } from './AttachDialog'
import type { useDossier } from './use-dossier'

export function useDossierRequests(
  id: string,
  { subject, setProblem, act, take, refuse }: ReturnType<typeof useDossier>,
  onLimits: (limits: RegistryLimits) => void,
  onSaved: (report: SavedReport) => void,
) {
  const { t } = useI18n()
  /** The answer to the last run did not come: the checks may have begun, and are not paid for again. */
  const isRunLost = useRef(false)
  const run = (task: string, input: RegistryRunInput): Promise<void> =>
    act(task, async () => {
      if (isRunLost.current) {
        const now = await answerOf(kestroRegistry.get(id))
        if (!now.ok) return refuse(now)
        isRunLost.current = false
        if (now.value.checking || now.value.checkedAt !== subject?.checkedAt) return take(now.value)
      }
      const answer = await answerOf(kestroRegistry.run(id, input))
      isRunLost.current = !answer.ok && answer.code === 'offline'
      if (!answer.ok) return refuse(answer)
      onLimits(answer.value.limits)
      take(answer.value.subject)
    })
  const decide = useCallback(
    (flag: RegistryFlag, decision: 'confirmed' | null) =>
      void act(flag.uuid, async () => {
        const answer = await answerOf(kestroRegistry.decide(id, flag.uuid, { decision }))
        if (answer.ok) take(answer.value)
        else refuse(answer)
      }),
    [id, act, take, refuse],
  )
  const savePdf = (): Promise<void> =>
    act('pdf', async () => {
      setProblem(undefined)
      const outcome = await outcomeOf(kestroRegistry.savePdf(id))
      if (outcome.status === 'saved') onSaved(outcome)
      if (outcome.status === 'error') setProblem(problemOf(outcome))
    })
  const viewPdf = (): Promise<void> =>
    act('view', async () => {
      setProblem(undefined)
      const outcome = await outcomeOf(kestroRegistry.viewPdf(id))
      if (outcome.status === 'error') setProblem(problemOf(outcome))
    })
  const uploadCertidao = (): Promise<void> =>
    act('certidao', async () => {
      setProblem(undefined)
      const outcome = await outcomeOf(kestroRegistry.uploadCertidao(id))
      if (outcome.status === 'uploaded') {
        take(outcome.subject)
        showToast({ tone: 'success', text: t('ktRgCertidaoUploaded') })
      }
      if (outcome.status === 'refused') setProblem({ key: CERTIDAO_ISSUES[outcome.issue], message: null })
      if (outcome.status === 'error') refuse(outcome)
    })
  return { run, decide, savePdf, viewPdf, uploadCertidao }
}
