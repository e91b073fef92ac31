// In a WMF, a new object gets the lowest number that is free.

import { DeviceContext } from '../gdi/device-context'
import type { GdiObject } from '../gdi/objects'

export class WmfContext extends DeviceContext {
  /** No number below is free. */
  #next = 0

  /** Without an object, the number is taken all the same. */
  add(object?: GdiObject): void {
    while (this.objects.has(this.#next)) this.#next++
    this.objects.set(this.#next, object)
  }

  delete(number: number): void {
    this.objects.delete(number)
    this.#next = Math.min(this.#next, number)
  }
}
