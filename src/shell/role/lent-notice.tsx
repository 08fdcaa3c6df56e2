import type { ReactNode } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { AppShell } from '../frame/app-shell.tsx'
import { useRoleChange } from './use-role-change.ts'

const title = 'This device is lent to a player'

/** A whole screen of the DM's account, for a player who has the device; `children` are other ways out. */
export function LentScreen({ children }: { children?: ReactNode }) {
  return (
    <AppShell>
      <section aria-labelledby="lent" className="content grid max-w-3xl gap-4">
        <h1 id="lent" className="title">
          {title}
        </h1>
        <WayBack />
        {children}
      </section>
    </AppShell>
  )
}

/** The same within a screen that players have. */
export function LentNotice() {
  return (
    <div className="grid gap-4">
      <p className="font-semibold">{title}</p>
      <WayBack />
    </div>
  )
}

function WayBack() {
  const { changeRole, dialog } = useRoleChange()
  return (
    <>
      <p>What is kept here belongs to the dungeon master, and opens with the campaign password.</p>
      <Button className="justify-self-start" onClick={changeRole}>
        Switch to dungeon master
      </Button>
      {dialog}
    </>
  )
}
