// Runs before each test file: those of one worker share their modules, and so the language that the one before was using. They share the
// page too, where whatever was left would be found among what the next ones draw.

import { setUiLang } from '../common'

setUiLang('en')
if (typeof document !== 'undefined') document.body.replaceChildren()
