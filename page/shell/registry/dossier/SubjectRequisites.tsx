import type { RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { REGISTRY_LANG as lang } from '../language'
import { registryRequisitesReport } from '../requisites'
import { RequisitesCard } from '../RequisitesCard'

/** How a contract names the subject, where the register is one of those that tell it. */
export function SubjectRequisites({ subject }: { subject: RegistrySubject }) {
  const { t } = useI18n()
  const report = registryRequisitesReport(subject, lang)
  if (!report || !subject.profile) return null
  return <RequisitesCard report={report} hint={t('ktRgInsertHint', { inn: subject.taxId ?? '' })} />
}
