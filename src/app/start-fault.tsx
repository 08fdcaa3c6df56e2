/** Shown when the application's own files can't be loaded: without a connection, or after an update. */
export function StartFault() {
  return (
    <main className="opening" role="alert">
      <div>
        <h1>Coinreckoner could not be loaded</h1>
        <p>Check your connection and try again.</p>
        <button type="button" onClick={() => window.location.reload()}>
          Try again
        </button>
      </div>
    </main>
  )
}
