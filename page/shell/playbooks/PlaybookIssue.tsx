/*
 * Shows a draft's issue as an alert; a field named in it is translated first and then put into the
 * message.
 */
import { useI18n } from '../strings'
import { Notice } from '../patterns'
import type { DraftIssue } from './draft'

export function PlaybookIssue({ issue }: { issue: DraftIssue | undefined }) {
  const { t } = useI18n()
  if (!issue) return null
  const { key, params, field } = issue
  return <Notice tone="alert">{t(key, { ...params, ...(field && { field: t(field) }) })}</Notice>
}
