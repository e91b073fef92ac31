import { SHARED_WORDS } from '../../../../common/texts'

export const WORDS = SHARED_WORDS.ru
