import { PDF } from '../main/hosts/pdf/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('pdfApi', editorOperations(link, PDF))
openDroppedFiles(window, link)
