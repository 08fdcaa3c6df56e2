/**
 * Lets the page draw and answer between the pieces of a long job. A timer would do the same, but in a window that nobody
 * looks at it waits for a second each time.
 */
export function breathe(): Promise<void> {
  return new Promise((done) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      done()
    }
    port2.postMessage(null)
  })
}
