import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import type { DocsDesk } from '../desk/desk'
import { TEMPLATE_STRINGS } from './strings'

/** Templates belong to an account. Said at once, so that nobody fills in a form for nothing. */
export function SignInFirst({ api }: Pick<DocsDesk, 'api'>) {
  const t = useStrings(TEMPLATE_STRINGS)
  return (
    <div className="template-problem">
      <p role="alert">{t('templateNotSignedIn')}</p>
      <Button look="primary" onClick={() => void api.openAssistantSettings()}>
        {t('templateSignIn')}
      </Button>
    </div>
  )
}
