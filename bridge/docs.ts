import { link, publish } from '../runtime/bridge'
import { docsOperations, openDroppedFiles } from './operations'

publish('desktopApi', docsOperations(link))
openDroppedFiles(window, link)
