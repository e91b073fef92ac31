/*
 * Waits for the host's first state and only then renders the password box, since the language and
 * the words of the box both come with it.
 */
import { createRoot } from 'react-dom/client'
import type { PdfPasswordApi } from '../../bridge'
import { LocaleProvider } from '../strings'
import { installScreenTips } from '../ui'
import { PdfPassword } from './PdfPassword'

declare global {
  var ruVadazePdfPassword: PdfPasswordApi
}

const api = ruVadazePdfPassword
const state = await api.getState()
installScreenTips(document)
createRoot(document.getElementById('root')!).render(
  <LocaleProvider initial={state.lang}>
    <PdfPassword api={api} initial={state} />
  </LocaleProvider>,
)
