import { useState } from 'react'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { purseWorth } from '#model/rules/party/wealth.ts'
import { hasGoneOnSince } from '#platform/one-press.ts'
import { ShowDraftsContext } from '#shell/drafts/use-draft-guard.ts'
import { purseAnchorId } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { showOnSheet } from '#ui/beside-list.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { AddPurses } from './add-purses.tsx'
import { PurseEditor } from './purse-editor.tsx'

interface WalletsProps {
  purses: readonly Purse[]
  holdings: readonly Holding[]
  isDm: boolean
  isLocked: boolean
  canSplit: boolean
  /** The purse that was just added: it opens, to be named. */
  newId: string | undefined
  onAdd: (kind: Purse['kind']) => Promise<void>
  onSplit: (purseId: string) => void
  /** Brings a purse into view from another section. */
  onShow: (purseId: string) => void
}

/** Each purse with what it is worth, and what it holds behind it. */
export function Wallets(props: WalletsProps) {
  const { purses, holdings, isDm, isLocked, canSplit, newId, onAdd, onSplit, onShow } = props
  const isCopy = useIsPlayerCopy()
  const loans = useLedgerValue((table) => table.loans) ?? []
  // The new one stays below the button that added it: sorted in by its name, it would slip away while it is filled in.
  const newFirst = purses.toSorted((a, b) => Number(b.id === newId) - Number(a.id === newId))
  const pending = isDm ? loans.filter((loan) => loan.status === 'pending') : []
  return (
    <Disclosure
      className="wallets"
      open={isDm}
      summary={<span className="subheading">Wallets, transfers & property</span>}
    >
      <h3 className="caps">Members · {purses.length}</h3>
      <p className="small hint mb-2">What each has in coins and goods together.</p>
      <ul>
        {purses.map((purse) => (
          <li key={purse.id} className="purse-row">
            <AccountPicture account={purse} small />
            <AppLink
              href={`#${purseAnchorId(purse.id)}`}
              // The sheet scrolls to it, not the page.
              hashScrollIntoView={false}
              resetScroll={false}
              onClick={() => openPurse(purseAnchorId(purse.id))}
            >
              {purse.name}
            </AppLink>
            {canSplit && purse.kind === 'party' ? (
              <Button
                variant="secondary"
                className="btn--small"
                aria-label={`Split coins from ${purse.name}`}
                offBecause={coinsToCopper(purse.coins) === 0 ? 'This fund has no coins to split' : undefined}
                onClick={() => onSplit(purse.id)}
              >
                Split
              </Button>
            ) : (
              <span />
            )}
            <Worth copper={purseWorth(holdings, purse)} ruled />
          </li>
        ))}
      </ul>
      {pending.length > 0 && (
        <>
          <h3 className="caps">Pending</h3>
          <ul>
            {pending.map((loan) => (
              <li key={loan.id} className="purse-row purse-row--plain">
                <span>{loan.purseName} · loan</span>
                <Worth copper={loan.copper} ruled />
              </li>
            ))}
          </ul>
        </>
      )}
      <p className="say mt-4">
        10 copper = 1 silver. 10 silver = 1 gold. 10 gold = 1 platinum. Electrum is half a gold.
      </p>
      {isDm && (
        <div className="my-4 flex flex-wrap gap-2">
          <AddPurses purses={purses} id={purseAnchorId('new')} isLocked={isLocked} onAdd={onAdd} />
        </div>
      )}
      {!isDm && (
        <p className="small my-2">
          {isCopy
            ? 'You can spend only the characters on your link. You can give coins or holdings to the other players named on that link.'
            : 'You can spend only what these purses hold. You can give coins or holdings to other players.'}
        </p>
      )}
      {newFirst.map((purse) => (
        <ShowDraftsContext key={purse.id} value={() => onShow(purse.id)}>
          <PurseFold purse={purse} isNew={purse.id === newId} />
        </ShowDraftsContext>
      ))}
    </Disclosure>
  )
}

/** Everything about one purse, drawn when it is first opened: a large party has dozens. */
function PurseFold({ purse, isNew }: { purse: Purse; isNew: boolean }) {
  const [wasOpen, setWasOpen] = useState(isNew)
  // It stays open when the next one is added: coins may be typed in it that are not saved yet.
  const [wasNew, setWasNew] = useState(isNew)
  if (isNew && !wasNew) setWasNew(true)
  return (
    <Disclosure
      id={purseAnchorId(purse.id)}
      variant="inline"
      className="purse scroll-mt-24"
      open={wasNew}
      onToggle={() => setWasOpen(true)}
      summary={
        <span className="flex flex-wrap justify-between gap-x-4">
          {purse.name} <span className="text-button">Manage funds +</span>
        </span>
      }
    >
      {(wasOpen || isNew) && <PurseEditor purse={purse} isNew={isNew} />}
    </Disclosure>
  )
}

/** Brings a purse's details into view, with all that they are folded into, or the button for a new one. */
export function openPurse(anchorId: string, askedAt = performance.now()): void {
  // Whoever has pressed something else by then stays there.
  if (hasGoneOnSince(askedAt)) return
  const purse = document.getElementById(anchorId)
  for (let fold = purse?.closest('details'); fold; fold = fold.parentElement?.closest('details')) fold.open = true
  // What it holds is drawn only now, and decides how far the page can scroll.
  if (!purse) return
  setTimeout(() => {
    if (hasGoneOnSince(askedAt)) return
    showOnSheet(purse)
    const start = purse.querySelector('summary') ?? purse
    start.focus({ preventScroll: true })
  }, 50)
}
