/*
 * Turns the address into the props of ShopContent: the shop from the path, the holding to sell and
 * the mode from the search. The key makes another shop start with fresh state.
 */
import { useLocation, useParams } from '@tanstack/react-router'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { ShopContent } from './shop-content.tsx'
import type { ShopSlots } from './shop-slots.ts'

/** The screen of one shop. */
export function ShopPage({ slots }: { slots: ShopSlots }) {
  const { shopId = '' } = useParams({ strict: false })
  // The cast checks nothing at run time. Edit mode needs a truthy value; going back to the counter
  // sets it to undefined.
  const { sell, edit } = useLocation({ select: ({ search }) => search as { sell?: string; edit?: string } })
  const changeSearch = useChangeSearch()
  return (
    <AppShell>
      <ShopContent
        key={shopId}
        shopId={shopId}
        sellHoldingId={sell}
        mode={edit ? 'edit' : 'counter'}
        onMode={(mode) => changeSearch({ edit: mode === 'edit' ? '1' : undefined })}
        slots={slots}
      />
    </AppShell>
  )
}
