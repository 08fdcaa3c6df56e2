/** Comes once the browser has drawn what stands there now, which mustn't wait for what follows. */
export function painted(): Promise<void> {
  return new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done))
  })
}
