import { globSync, readFileSync } from 'node:fs'

/**
 * The house rule for selectors: what stands inside something with `:has()` is named by a class, an id or an attribute.
 * With each element that comes or goes, browsers style again whatever such a selector may end in, wherever it stands: with
 * a bare `span`, that is every `span` of the page.
 */
export function endsBare(selector: string): boolean {
  let [text, before] = [selector, '']
  // From the innermost brackets outwards: what matters of them is whether they look into an element (§) and name it (.).
  while (text !== before) {
    before = text
    text = text
      .replaceAll(/:has\([^()]*\)/g, '§')
      .replaceAll(
        /:[\w-]+\(([^()]*)\)/g,
        (_, inner: string) => (inner.includes('§') ? '§' : '') + (inner.split(',').every(isNamed) ? '.' : ':'),
      )
  }
  const inside = /§[^,]*[\s>]([^\s,>]+)$/
  return text.split(',').some((one) => {
    const [, last] = inside.exec(one.trim().replaceAll(/\s*([+~])\s*/g, '$1')) ?? []
    return last !== undefined && !isNamed(last.split(/[+~]/).at(-1))
  })
}

const isNamed = (part = '') => /[.#[]/.test(part)

if (import.meta.main)
  for (const file of globSync('src/**/*.css')) {
    const styles = readFileSync(file, 'utf8').replaceAll(/\/\*[^]*?\*\//g, '')
    for (const [, selector = ''] of styles.matchAll(/([^{};]+)\{/g)) {
      if (!endsBare(selector)) continue
      console.log(`${file}: name the last part of this selector by a class:\n  ${selector.trim()}`)
      process.exitCode = 1
    }
  }
