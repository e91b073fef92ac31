// What the shell's page may ask of the main process.

import { link, publish } from '../runtime/bridge'
import { homeOperations, openDroppedFiles, projectOperations, publishService, tabsOperations } from './operations'

publish('ruVadaze', homeOperations(link))
publish('ruVadazeProject', projectOperations(link))
publish('ruVadazeTabs', tabsOperations(link))
publishService(publish, link)
openDroppedFiles(window, link)
