import { Button } from '../../ui'
import { Notice } from '../patterns'
import { useI18n } from '../strings'

/** In place of the projects that a dialog would offer. */
export function ListUnreachable({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <div className="list-unreachable">
      <Notice tone="alert">{t('ktErrNetwork')}</Notice>
      <Button onClick={onRetry}>{t('ktRetry')}</Button>
    </div>
  )
}
