// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { copyWithoutLook } from '.'

// Other tests may have the same page.
afterEach(() => {
  document.getSelection()!.removeAllRanges()
  document.body.replaceChildren()
})

test('what is copied keeps its structure, whatever part is selected', () => {
  // The white colour is on the article itself, where the copying stops, so it must not turn up in
  // any result.
  document.body.innerHTML = `<article style="color: white"><table><tbody><tr><td>a</td><td>b</td></tr></tbody></table><ul><li><input type="checkbox" checked=""> done<button>Copy</button></li></ul><p><math><mrow><mfrac><mrow><mi>a</mi><mo>+</mo><mn>1</mn></mrow><mi>b</mi></mfrac><mo>=</mo><msup><mi>x</mi><mn>2</mn></msup></mrow></math></p></article>`
  const article = document.querySelector('article')!
  // In the formula the numerator has three signs and gets brackets, while the single b below it
  // gets none.
  for (const [selector, html] of [
    ['tr', '<table><tbody><tr><td>a</td><td>b</td></tr></tbody></table>'],
    ['li', '<ul><li style="list-style-type: none;">☑ done</li></ul>'],
    ['p', '<p><span>(a+1)/b=x<sup>2</sup></span></p>'],
  ] as const) {
    // Only what is inside the row, item or paragraph is selected; the tags around it in the
    // expected HTML have to be added by the copying.
    document.getSelection()!.selectAllChildren(document.querySelector(selector)!)
    const clipboardData = new DataTransfer()
    copyWithoutLook({ clipboardData, preventDefault: () => undefined }, article)
    // The attribute holds the whole MathML, and only the readable words are compared here.
    expect(clipboardData.getData('text/html').replace(/ data-formula="[^"]*"/, '')).toBe(html)
  }
})
