/** What browsers keep small texts in, for tests: its keys are its own properties, as a browser's are. */
export class MemoryStorage {
  [key: string]: unknown

  getItem(key: string): string | null {
    return typeof this[key] === 'string' ? this[key] : null
  }

  setItem(key: string, value: string): void {
    this[key] = value
  }

  removeItem(key: string): void {
    delete this[key]
  }
}
