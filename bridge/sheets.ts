import { plainTable } from '../main/hosts/plain/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('desktop', editorOperations(link, plainTable('sheets')))
openDroppedFiles(window, link)
