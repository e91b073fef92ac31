// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { exactValueOf } from './exact-values'

test('the clipboard of other spreadsheets tells numbers and their formats in any language', () => {
  for (const [attributes, expected] of [
    ['sdval="12500" sdnum="1033;0;#,##0"', { value: 12_500, numberFormat: '#,##0' }],
    ['sdval="1234.5678" sdnum="1046;0;#.##0,00"', { value: 1234.5678, numberFormat: '#,##0.00' }],
    ['sdval="12500.256" sdnum="1033;2070;#&nbsp;##0,00 [$€-816]"', { value: 12_500.256, numberFormat: '#,##0.00 [$€-816]' }],
    ['sdval="46085" sdnum="1033;2070;DD/MM/AAAA"', { value: 46_085, numberFormat: 'DD/MM/YYYY' }],
    ['sdval="46085" sdnum="1033;1031;TT.MM.JJJJ"', { value: 46_085, numberFormat: 'DD.MM.YYYY' }],
    ['sdval="46085" sdnum="1036;0;JJ/MM/AAAA&quot; à Paris&quot;"', { value: 46_085, numberFormat: 'DD/MM/YYYY" à Paris"' }],
    ['sdval="7" sdnum="1031;0;Standard"', { value: 7 }],
    ['sdval="1" sdnum="1033;"', { value: 1 }],
    ['x:num="0.07"', { value: 0.07 }],
    [
      `data-sheets-value='{"1":3,"3":46085}' data-sheets-numberformat='{"1":5,"2":"dd/mm/yyyy","3":1}'`,
      { value: 46_085, numberFormat: 'dd/mm/yyyy' },
    ],
    [`data-sheets-value='{"1":2,"2":"0012"}'`, undefined],
    ['sdval="much" x:num="" data-sheets-value="{"', undefined],
    ['', undefined],
  ] as const) {
    document.body.innerHTML = `<table><tr><td ${attributes}>shown</td></tr></table>`
    expect(exactValueOf(document.querySelector('td')!), attributes).toEqual(expected)
  }
})
