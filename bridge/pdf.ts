import { plainTable } from '../main/hosts/plain/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('pdfApi', editorOperations(link, plainTable('pdf')))
openDroppedFiles(window, link)
