import { link, publish } from '../runtime/bridge'
import { openDroppedFiles, plainOperations } from './operations'

publish('markdownApi', plainOperations(link))
openDroppedFiles(window, link)
