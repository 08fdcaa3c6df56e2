/*
 * Decides what stands on a shop's screen: a notice, the counter, or the editor that the DM may
 * open. Shop and seat are read from the ledger, so a shop that is removed or taken off a player's
 * link turns into a notice while the screen is open. The editor reports unsaved changes through
 * setDirty, and changeMode asks about them before it leaves. Editor, Share and services come in
 * through slots from whoever draws the screen.
 */
import { useRouter } from '@tanstack/react-router'
import { Suspense, useState } from 'react'
import { clsx } from 'clsx'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { ShopCounter } from './shop-counter.tsx'
import { ShopHead, type ShopMode } from './shop-head.tsx'
import type { ShopSlots } from './shop-slots.ts'
import './shop.css'

interface ShopContentProps {
  shopId: string
  /** Told when the DM removed the shop; without it, the screen goes to the market. */
  onRemoved?: () => void
  /**
   * On unless switched off, and handed to the editor as showsMaps; a panel beside a map can do
   * without it.
   */
  mapStrip?: boolean
  /** What to sell here, when a link says so. */
  sellHoldingId?: string | undefined
  /** Which side of the counter the DM is on, for a screen whose address tells it. */
  mode?: ShopMode
  /**
   * Belongs with mode: given alone, it would be told of a change while the screen kept following
   * its own state.
   */
  onMode?: (mode: ShopMode) => void
  slots: ShopSlots
}

/** A shop as the whole of a screen, or as a panel beside a map. */
export function ShopContent(props: ShopContentProps) {
  const { shopId, onRemoved, mapStrip = true, sellHoldingId, slots } = props
  const { Editor } = slots
  const { ready, fault } = useLedgerState()
  const shop = useLedgerValue(({ shops }) => findById(shops, shopId))
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const router = useRouter()
  const [ownMode, setOwnMode] = useState<ShopMode>('counter')
  const { mode = ownMode, onMode = setOwnMode } = props
  const [isDirty, setDirty] = useState(false)

  // The order matters: before the ledger is ready, a shop that exists would be reported as
  // missing.
  if (fault) return <Notice title="Shop" text={<ErrorLine>{fault}</ErrorLine>} />
  if (!ready) return <Notice title="Shop" text={<span role="status">Opening the shop…</span>} />
  // A player's copy of the campaign holds the shops within reach, and no others.
  if (!isDm && (!shop || !seat.shopIds.includes(shopId)))
    return (
      <Notice
        title="Shop not included"
        text="This shop is not available at the party's current location. It may also have closed for good, or belong to another campaign."
      />
    )
  // Only the DM gets this far without a shop, since players were answered above.
  if (!shop) return <Notice title="Missing shop" text="It was removed, or belongs to another campaign." />

  const changeMode = async (next: ShopMode) => {
    // Asks only if something is unsaved; a no leaves both the mode and the changes alone.
    const mayLeave = !isDirty || (await askConfirm({ title: 'Discard unsaved shop edits?', tone: 'discard' }))
    if (!mayLeave) return
    // The editor goes away with the mode and can't report itself clean any more, so the mark is
    // cleared here. Otherwise the next change would ask about edits already discarded.
    setDirty(false)
    onMode(next)
  }
  // An address may say edit to anybody; a player, or a screen without an editor, gets the counter.
  const isEditing = Editor && isDm && mode === 'edit'
  return (
    <>
      <ShopHead
        shop={shop}
        isDm={isDm}
        mode={mode}
        onMode={Editor && isDm ? (next) => void changeMode(next) : undefined}
        Share={slots.Share}
        isDirty={isDirty}
      />
      <div className={clsx('content', !isEditing && 'shop-content')}>
        {mapStrip && !isEditing && <MapRecordStrip reference={{ kind: 'shop', id: shopId }} hideUnplacedForPlayers />}
        {isEditing ? (
          <Suspense fallback={<Waits />}>
            <Editor
              key={shopId}
              shop={shop}
              onDirty={setDirty}
              onRemoved={onRemoved ?? (() => navigateTo(router, '/market'))}
              showsMaps={mapStrip}
            />
          </Suspense>
        ) : (
          <ShopCounter shop={shop} sellHoldingId={sellHoldingId} services={slots.services} />
        )}
      </div>
    </>
  )
}

/** Stands where a shop would. */
function Notice({ title, text }: { title: string; text?: React.ReactNode }) {
  return (
    <>
      <FeatureHeader title={title} />
      <div className="content grid gap-4">
        {text && <div className="hint">{text}</div>}
        <WayBack />
      </div>
    </>
  )
}

function WayBack() {
  return (
    <TextLink href="/market" className="justify-self-start">
      Back to the market
    </TextLink>
  )
}
