/** How long something took, and how slow the machine was right before and right after. */
export interface Timing {
  /** In milliseconds. */
  time: number
  /** The part of it that is no work of this machine, such as a slow network's: it takes as long everywhere. */
  wait: number
  slowness: readonly [number, number]
}

declare global {
  /** How many times as long as on the reference machine a fixed piece of work takes here and now. */
  function slowness(): number
  function clock(run: () => unknown): Promise<Timing>
  interface Window {
    /** Times a press until what it changes is painted. */
    pressed: (press: () => unknown, isShown: () => boolean) => Promise<Timing>
    goTo: (path: string) => void
    write: (field: HTMLInputElement | null, text: string) => void
    /** How many times as slow the page was made. */
    throttled?: number
  }
}

/** Makes the clock of Node and, before the application, that of each page: there it has nothing but what is in here. */
export function defineClock(): void {
  const isPage = typeof document !== 'undefined'
  const records = Array.from({ length: 4000 }, (_, index) => ({ id: `r${index}`, next: (index * 7919) % 4000 }))
  const byId = new Map(records.map((record) => [record.id, record]))
  // Memory, texts and arithmetic in equal parts: a busy machine slows each of them down differently, and our code is all.
  const work = () => {
    let sum = 0
    for (let turn = 0; turn < 10; turn += 1)
      for (const { next } of records) sum += byId.get(records[next]?.id ?? '')?.id.length ?? 0
    const text = JSON.stringify(JSON.parse(JSON.stringify(records)))
    for (let turn = 0; turn < 5; turn += 1)
      for (let index = 0; index < text.length; index += 1) sum = (Math.imul(sum, 31) + text.charCodeAt(index)) | 0
    return sum
  }
  const timeOf = (runs: number) => {
    const start = performance.now()
    for (let run = 0; run < runs; run += 1) work()
    return performance.now() - start
  }

  /** What it takes on the reference machine, in milliseconds. */
  const reference = { node: 25, page: 17 }
  let isWarm = false
  const slowness = () => {
    if (!isWarm) timeOf(40)
    isWarm = true
    // As long as much of what is measured, or other programs would hold up only that.
    return timeOf(8) / (isPage ? reference.page * (window.throttled ?? 1) : reference.node)
  }
  const clock = async (run: () => unknown): Promise<Timing> => {
    const before = slowness()
    // What is measured is no part of the same task, or the longest one would seem longer.
    await new Promise((done) => setTimeout(done))
    const start = performance.now()
    await run()
    const time = performance.now() - start
    return { time, wait: 0, slowness: [before, slowness()] }
  }
  const pressed: Window['pressed'] = async (press, isShown) => {
    let wait = 0
    const timing = await clock(async () => {
      let shownAt = Infinity
      const changes = new MutationObserver(() => {
        if (shownAt === Infinity && isShown()) shownAt = performance.now()
      })
      changes.observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
      await press()
      const end = performance.now() + 300_000
      while (!isShown()) {
        if (performance.now() > end) throw new Error('What was pressed changes nothing.')
        await new Promise(requestAnimationFrame)
      }
      changes.disconnect()
      // The next frame comes when it is due, however quick the machine is.
      wait = Math.max(0, performance.now() - shownAt)
      // Once this frame is drawn, and before whatever else waits, such as a message.
      await scheduler.postTask(() => {}, { priority: 'user-blocking' })
    })
    return { ...timing, wait }
  }
  const goTo = (path: string) => {
    window.history.pushState({}, '', path)
    window.dispatchEvent(new PopStateEvent('popstate'))
  }
  const write = (field: HTMLInputElement | null, text: string) => {
    // React hears only what is written past its own property.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  }
  Object.assign(globalThis, { slowness, clock, pressed, goTo, write })
}
