/** A window of some browser, with an empty device of its own. */
export interface BrowserWindow {
  goTo: (url: string) => Promise<unknown>
  /** Runs an expression in the page and waits for what its promise gives, which has to be text. */
  evaluate: (expression: string) => Promise<string>
  press: (x: number, y: number) => Promise<unknown>
  type: (text: string) => Promise<unknown>
  /** A PNG as Base64. */
  takePicture: () => Promise<string>
}

export interface OtherBrowser {
  openWindow: (size: { width: number; height: number }) => Promise<BrowserWindow>
  close: () => Promise<void>
}

/** What a hand does, as every WebDriver is told it. */
export const pressing = (x: number, y: number) => [
  {
    type: 'pointer',
    id: 'mouse',
    actions: [
      { type: 'pointerMove', x, y },
      { type: 'pointerDown', button: 0 },
      { type: 'pointerUp', button: 0 },
    ],
  },
]

export const typing = (text: string) => {
  const strokes = Array.from(text, (value) => ['keyDown', 'keyUp'].map((type) => ({ type, value })))
  return [{ type: 'key', id: 'keyboard', actions: strokes.flat() }]
}

const kinds = {
  button: 'button, summary',
  link: 'a[href]',
  field: 'input, textarea, select',
}

type Name = string | RegExp

export type Visitor = ReturnType<typeof visitor>

/** Somebody at such a window, who presses and types what can be seen there. */
export function visitor(window: BrowserWindow) {
  /** Runs a function in the page, as it stands here. */
  const ask = async <Result, Values extends readonly unknown[]>(
    question: (...values: Values) => Result | Promise<Result>,
    ...values: Values
  ): Promise<Result> => {
    const answer = await window.evaluate(
      `(async () => JSON.stringify((await (${String(question)})(...${JSON.stringify(values)})) ?? null))()`,
    )
    return JSON.parse(answer) as Result
  }
  const until = async <Result>(what: string, attempt: () => Promise<Result>): Promise<NonNullable<Result>> => {
    // Only what hangs fails for its time: a busy machine is no fault.
    for (const start = Date.now(); Date.now() - start < 120_000;) {
      // A page that is being left answers nothing.
      const result = await attempt().catch(() => undefined)
      if (result) return result
      await new Promise((done) => setTimeout(done, 100))
    }
    const told = await ask(() => [document.body.innerText, localStorage.getItem('velto.reports.v1')])
    throw new Error(`${what} isn’t there. The page and its error log say:\n${told.join('\n')}`)
  }
  /** Of several things with one name, `row` tells which by what stands beside it in a list. */
  const press = async (kind: keyof typeof kinds, name: Name, row = '') => {
    const [exact, pattern] = typeof name === 'string' ? [name, ''] : ['', name.source]
    const place = await until(`The ${kind} ${name}`, () => ask(findPlace, kinds[kind], row, exact, pattern))
    await window.press(...place)
  }
  return {
    goTo: window.goTo,
    takePicture: window.takePicture,
    ask,
    until,
    press,
    /** Presses a point of what has no name of its own, in fractions of its size. */
    pressAt: async (selector: string, x: number, y: number) => {
      const box = await until(selector, () => ask(boxOf, selector))
      await window.press(Math.round(box.x + x * box.width), Math.round(box.y + y * box.height))
    },
    type: async (name: Name, text: string) => {
      await press('field', name)
      await window.type(text)
    },
    choose: (field: string, { name, mimeType, buffer }: { name: string; mimeType: string; buffer: Buffer }) =>
      until(`The field ${field}`, () => ask(chooseFile, field, name, mimeType, buffer.toString('base64'))),
    read: (text: string) =>
      until(`“${text}”`, () => ask((part) => document.body.innerText.replaceAll(/\s+/g, ' ').includes(part), text)),
  }
}

const boxOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect().toJSON() as DOMRect

/** Where the middle of what has this name is, as soon as it stands still and nothing covers it. */
async function findPlace(
  selector: string,
  row: string,
  exact: string,
  pattern: string,
): Promise<[number, number] | undefined> {
  const middleOf = (element: Element): [number, number] => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return [Math.floor(x + width / 2), Math.floor(y + height / 2)]
  }
  for (const element of document.querySelectorAll<HTMLInputElement>(selector)) {
    if (row && !element.closest('li')?.textContent.includes(row)) continue
    const [label] = element.labels ?? []
    const text = element.ariaLabel ?? label?.textContent ?? element.textContent
    const name = text.replaceAll(/\s+/g, ' ').trim()
    if (element.disabled || !(pattern ? new RegExp(pattern).test(name) : name === exact)) continue
    element.scrollIntoView({ block: 'center', behavior: 'instant' })
    const place = middleOf(element)
    await new Promise((done) => setTimeout(done, 50))
    const top = document.elementFromPoint(...place)
    const isOnTop = element.contains(top) || label?.contains(top)
    if (top && isOnTop && String(middleOf(element)) === String(place)) return place
  }
  return undefined
}

function chooseFile(field: string, name: string, type: string, base64: string): boolean {
  const input = document.querySelector<HTMLInputElement>(`input[type=file][aria-label="${field}"]:enabled`)
  if (!input) return false
  const chosen = new DataTransfer()
  chosen.items.add(new File([Uint8Array.from(atob(base64), (each) => each.charCodeAt(0))], name, { type }))
  input.files = chosen.files
  input.dispatchEvent(new Event('change', { bubbles: true }))
  return true
}
