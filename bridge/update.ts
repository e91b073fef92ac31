import { UPDATE_BOX } from '../main/update/channels'
import { link, publish } from '../runtime/bridge'
import { operationsOf } from '../runtime/channel-table'

publish('ruVadazeUpdate', operationsOf(link, UPDATE_BOX))
