export function RouteLoadingScreen() {
  return (
    <div className="opening" role="status" aria-label="Loading Coinreckoner">
      Coinreckoner
    </div>
  )
}
