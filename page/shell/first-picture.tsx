// The home screen as it is seen until the page's scripts have run. The build draws it and puts it into the page.

import { renderToStaticMarkup } from 'react-dom/server'
import type { Lang } from '../../common'
import { LocaleProvider } from '../strings'
import { AppFrame } from './AppFrame'
import './bridge'

/** What depends on the moment is hidden in it (see frame.css). React takes it away with its first picture of its own. */
export function firstPicture(lang: Lang): string {
  Object.assign(globalThis, { ruVadazeTabs: {} })
  return renderToStaticMarkup(
    <div className="first-picture" inert aria-hidden>
      <LocaleProvider initial={lang}>
        <AppFrame />
      </LocaleProvider>
    </div>,
  )
}
