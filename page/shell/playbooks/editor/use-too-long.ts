import { useI18n } from '../../strings'

/** Says by how much a text goes beyond what the service keeps; nothing while it fits. */
export function useTooLong(): (text: string | null, max: number) => string | undefined {
  const { t } = useI18n()
  return (text, max) => (text && text.length > max ? t('ktPbTooLong', { n: text.length, max }) : undefined)
}
