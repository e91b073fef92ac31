// What the shell's page may ask of the main process. Each operation checks what the page gives, sends it once, and puts a default
// in place of an answer of another form.

import { link, publish } from '../runtime/bridge'
import { accountOperations, homeOperations, openDroppedFiles, projectOperations, serverOperations, tabsOperations } from './operations'

publish('ruVadaze', homeOperations(link))
publish('ruVadazeProject', projectOperations(link))
publish('ruVadazeTabs', tabsOperations(link))
publish('kestroAccount', accountOperations(link))
publish('kestroServer', serverOperations(link))
openDroppedFiles(window, link)
