import { useLocation, useParams } from '@tanstack/react-router'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { ShopContent } from './shop-content.tsx'
import type { ShopSlots } from './shop-slots.ts'

/** The screen of one shop. */
export function ShopPage({ slots }: { slots: ShopSlots }) {
  const { shopId = '' } = useParams({ strict: false })
  const sell = useLocation({ select: ({ search }) => (search as { sell?: string }).sell })
  return (
    <AppShell>
      <ShopContent key={shopId} shopId={shopId} sellHoldingId={sell} slots={slots} />
    </AppShell>
  )
}
