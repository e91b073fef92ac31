import { link, publish } from '../runtime/bridge'
import { openDroppedFiles, plainOperations } from './operations'

publish('desktopApi', plainOperations(link))
openDroppedFiles(window, link)
