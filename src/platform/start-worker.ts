/** A slow device takes longer, and its first worker is still taken then. */
const patience = 3000
const mostTries = 5

/**
 * A worker that runs. Chromium loses one now and then that starts while a new version of the site's service worker takes
 * over: it never runs, fails nowhere, and whoever asked it something waits for good. So another one starts beside it
 * (hedged), and the first that says it is ready is taken.
 */
export function startWorker(url: string): Promise<Worker> {
  return new Promise((done, fail) => {
    const started: Worker[] = []
    const settle = (taken?: Worker) => {
      clearInterval(hedging)
      for (const worker of started) if (worker !== taken) worker.terminate()
    }
    const start = () => {
      if (started.length === mostTries) return
      const worker = new Worker(url, { type: 'module' })
      started.push(worker)
      worker.onmessage = () => {
        settle(worker)
        worker.onmessage = null
        worker.onerror = null
        done(worker)
      }
      worker.onerror = () => {
        settle()
        fail(new Error(`The worker ${url} could not start.`))
      }
    }
    const hedging = setInterval(start, patience)
    start()
  })
}
