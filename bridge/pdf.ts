import { link, publish } from '../runtime/bridge'
import { openDroppedFiles, plainOperations } from './operations'

publish('pdfApi', plainOperations(link))
openDroppedFiles(window, link)
