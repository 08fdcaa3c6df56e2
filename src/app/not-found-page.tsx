import { Link } from '@tanstack/react-router'

export function NotFoundPage() {
  return (
    <main className="page">
      <h1>Page not found</h1>
      <p>Nothing in Coinreckoner has this address.</p>
      <Link to="/">Home</Link>
    </main>
  )
}
