// What pivot tables write into cells, in the page's language.

import type { Texts } from '../../../../page/strings'
import type { SheetsKey } from '../../strings'
import type { PivotTexts } from './place-pivot'

export function pivotTexts(t: Texts<SheetsKey>): PivotTexts {
  return {
    grandTotal: t('grandTotal'),
    total: name => t('totalOf', { name }),
    blank: t('blankMember'),
    all: t('allMembers'),
    measure: (agg, field) => t('measureOf', { measure: t(`agg-${agg}`), field }),
  }
}
