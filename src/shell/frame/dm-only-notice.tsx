import { AppShell } from './app-shell.tsx'

/** What players find where only the DM has a screen. */
export function DmOnlyNotice() {
  return (
    <AppShell>
      <section className="content grid max-w-3xl gap-4">
        <h1 className="title">Dungeon master only</h1>
        <p>
          Players can buy and sell for their assigned characters. Only the dungeon master can change prices, the
          catalog, PDFs, and price settings.
        </p>
      </section>
    </AppShell>
  )
}
