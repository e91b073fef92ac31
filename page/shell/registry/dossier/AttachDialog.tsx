// The report is saved as a file. It goes into a project of the service only when the user says so.

import { useState } from 'react'
import type { RegistryPdfOutcome } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Button, Dialog, Dropdown } from '../../../ui'
import { ListUnreachable, useProjectList } from '../../cloud'
import { Bars } from '../../patterns'
import { outcomeOf } from '../../requests'

/**
 * Lets the user pick a project, sends the report file at its path there, and tells the caller how
 * it ended through one callback. Closing without sending gives 'later', while a request that has
 * ended gives 'attached' or 'failed', so a failure is shown by the caller and not here. The path
 * and the project of the report are read from the 'saved' case of the PDF outcome, which is why no
 * other case is accepted.
 */
export type SavedReport = Extract<RegistryPdfOutcome, { status: 'saved' }>
export type AttachOutcome = 'attached' | 'failed' | 'later'

export function AttachDialog({ report, onClose }: { report: SavedReport; onClose: (outcome: AttachOutcome) => void }) {
  const { t } = useI18n()
  const { page, isLoading, isUnreachable, load } = useProjectList()
  // The empty string stands for no choice and keeps the sending button off. The report's own
  // project is listed first but not picked in advance.
  const [chosen, setChosen] = useState('')
  const [isSending, setSending] = useState(false)
  const isOwn = ({ uuid }: { uuid: string }): boolean => uuid === report.project?.uuid
  // With b as the own project and a as another, the comparison gives 1 - 0 = 1, so b moves ahead.
  // All other pairs give 0 and keep their order, as the sort is stable.
  const projects = page?.projects.toSorted((a, b) => Number(isOwn(b)) - Number(isOwn(a))) ?? []

  const attach = async (): Promise<void> => {
    // Not set back afterwards, because the caller takes the dialog away in onClose.
    setSending(true)
    const { status } = await outcomeOf(kestroRegistry.attachPdf(report.path, chosen))
    onClose(status === 'uploaded' ? 'attached' : 'failed')
  }
  return (
    <Dialog
      title={t('ktRgAttachTitle')}
      isBusy={isSending}
      onClose={() => onClose('later')}
      actions={
        <>
          <Button disabled={isSending} onClick={() => onClose('later')}>
            {t('ktRgAttachLater')}
          </Button>
          <Button look="primary" disabled={isSending || !chosen} onClick={() => void attach()}>
            {t('ktRgAttach')}
          </Button>
        </>
      }
    >
      <div className="attach-report">
        <p>{t('ktRgAttachBody')}</p>
        {!page && isLoading && <Bars lines={1} />}
        {isUnreachable && <ListUnreachable onRetry={load} />}
        {projects.length > 0 && (
          <div>
            <span aria-hidden>{t('ktRgAttachProject')}</span>
            <Dropdown
              ariaLabel={t('ktRgAttachProject')}
              value={chosen}
              disabled={isSending}
              options={[
                { value: '', label: t('ktRgAttachPick'), disabled: true },
                ...projects.map(({ uuid, name }) => ({ value: uuid, label: name })),
              ]}
              onPick={setChosen}
            />
          </div>
        )}
      </div>
    </Dialog>
  )
}
