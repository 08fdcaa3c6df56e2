/** What a page can change, or ask. */
type Surroundings = Pick<typeof globalThis, 'localStorage' | 'sessionStorage' | 'indexedDB' | 'fetch'>

const never = () => new Promise<never>(() => {})

/**
 * A page that may end at any moment, as when a phone drops it: from then on, nothing that it does reaches the device or the
 * server, and it hears nothing any more.
 */
export class PageLife {
  isOver = false
  #stepsLeft = Infinity
  #tellEnd: () => void = () => {}
  readonly #databases = new Set<IDBDatabase>()
  readonly #running = new Set<IDBTransaction>()

  /** Ends the page once it has written to the device, or got an answer, that many more times; waits for it. */
  endAfter(steps: number): Promise<void> {
    this.#stepsLeft = steps
    return new Promise((ended) => {
      this.#tellEnd = ended
      if (steps === 0) this.end()
    })
  }

  #step(): void {
    this.#stepsLeft -= 1
    if (this.#stepsLeft === 0) this.end()
  }

  end(): void {
    this.isOver = true
    for (const transaction of this.#running) {
      try {
        transaction.abort()
      } catch {
        // It is being committed: the browser finishes that by itself.
      }
    }
    for (const db of this.#databases) db.close()
    this.#tellEnd()
  }

  /** The same surroundings, for as long as the page lives. */
  within({ localStorage, sessionStorage, indexedDB, fetch }: Surroundings): Surroundings {
    return {
      localStorage: this.#texts(localStorage),
      sessionStorage: this.#texts(sessionStorage),
      indexedDB: new Proxy(indexedDB, {
        get: (factory, name) => {
          const own: unknown = Reflect.get(factory, name)
          if (typeof own !== 'function') return own
          return (...given: unknown[]) => {
            if (this.isOver) return {}
            const request = Reflect.apply(own, factory, given) as IDBOpenDBRequest
            if (name === 'open') request.addEventListener('success', () => this.#follow(request.result))
            if (name === 'deleteDatabase') request.addEventListener('success', () => this.#step())
            return request
          }
        },
      }),
      fetch: async (...given) => {
        if (this.isOver) return never()
        const answer = await fetch(...given)
        this.#step()
        return this.isOver ? never() : answer
      },
    }
  }

  #texts(store: Storage): Storage {
    const change = (name: 'setItem' | 'removeItem') => (key: string, text: string) => {
      if (this.isOver) return
      store[name](key, text)
      this.#step()
    }
    return new Proxy(store, {
      get: (_, name): unknown =>
        name === 'setItem' || name === 'removeItem' ? change(name) : Reflect.get(store, name),
    })
  }

  #follow(db: IDBDatabase): void {
    if (this.isOver) return db.close()
    this.#databases.add(db)
    const begin = db.transaction.bind(db)
    db.transaction = (stores, mode, options) => {
      const transaction = begin(stores, mode, options)
      this.#running.add(transaction)
      transaction.addEventListener('abort', () => this.#running.delete(transaction))
      transaction.addEventListener('complete', () => {
        this.#running.delete(transaction)
        if (mode === 'readwrite') this.#step()
      })
      return transaction
    }
  }
}
