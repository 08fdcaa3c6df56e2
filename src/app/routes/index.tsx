import { createFileRoute } from '@tanstack/react-router'

export const Route = createFileRoute('/')({
  component: () => (
    <main className="page">
      <h1>Coinreckoner</h1>
    </main>
  ),
})
