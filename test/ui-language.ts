// Runs before each test file: those of one worker share their modules, and so the language that the one before was using.

import { setUiLang } from '../common'

setUiLang('en')
