// Files that the user himself has given to a page, for its assistant. A page that was taken over could name any other.

export class GivenFiles {
  readonly #paths = new WeakMap<object, Set<string>>()

  add(page: object, paths: readonly string[]): void {
    const given = this.#paths.get(page) ?? new Set()
    for (const path of paths) given.add(path)
    this.#paths.set(page, given)
  }

  has(page: object, path: string): boolean {
    return this.#paths.get(page)?.has(path) === true
  }
}
