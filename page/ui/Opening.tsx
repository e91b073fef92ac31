// Stands in the place of a document that is on its way. The shell's page shows it below the tab bar until the editor's page has come, which
// goes on with the same picture.

import { PAGE_WORDS, useStrings } from '../strings'
import { Spinner } from './Spinner'
import './opening.css'

export function Opening() {
  const t = useStrings(PAGE_WORDS)
  return (
    <div className="ui-opening">
      <Spinner />
      <p>{t('opening')}</p>
    </div>
  )
}
