import { PDF } from '../main/pdf/host/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('pdfApi', editorOperations(link, PDF))
openDroppedFiles(window, link)
