/*
 * Shows who would get what from an encounter, names what still stands in the way, and offers the
 * transfer in a bar. The review and the bar each take a list of missing steps: the review shows
 * them all, the bar a single one. A step may carry the id of a place on the page, and pressing it
 * scrolls there and sets the focus. Saving and transferring are left to the callbacks, and the
 * transfer button stays disabled while a step is missing or something is busy.
 */
import { CircleAlert } from 'lucide-react'
import { useRef } from 'react'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCoins, formatCopper } from '#model/base/money/money-text.ts'
import { originalName } from '#model/base/tell-apart.ts'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { EncounterLoot } from '#model/records/encounters/encounter-loot.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { hasLoot, type MissingForTransfer, saveFirst } from '#model/rules/encounters/award-readiness.ts'
import { type LootRecipients, lootTotalCopper, recipientSummary } from '#model/rules/encounters/loot-review.ts'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { Button } from '#ui/controls/button.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { Person } from '#ui/icons/person.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { coinFieldId } from './coin-award.tsx'
import { xpPartId } from './encounter-xp-award.tsx'
import { poolFundFieldId } from './loot-list.tsx'
import { recipientFieldId } from './loot-row.tsx'

/** What is missing, and the field where it can be mended. */
interface Missing {
  /**
   * Also serves as the React key in the review's list, so two steps in one list need different
   * texts.
   */
  text: string
  /**
   * Without an id the step is shown as plain text, with nothing to press.
   */
  fieldId?: string
}

/**
 * Anything in about other than coins or pool is taken as an object with an id, and leads to the
 * recipient field that belongs to that id.
 */
export function missingInPlace({ text, about }: MissingForTransfer): Missing {
  if (!about) return { text }
  return {
    text,
    fieldId: about === 'coins' ? coinFieldId : about === 'pool' ? poolFundFieldId : recipientFieldId(about.id),
  }
}

/**
 * XP problems share one target, whichever of the XP fields caused them; goTo then looks for a
 * usable field inside it.
 */
export const missingXp = (text: string): Missing => ({ text, fieldId: xpPartId })

/** Brings the place to the middle of the screen, with the cursor in it. */
function goTo(id: string): void {
  // Null if the element isn't on the page at the moment. The optional calls below then do nothing.
  const place = document.getElementById(id)
  const fields = 'select:not(:disabled), input:not(:disabled)'
  // A select is taken as it is; any other element is searched for its first enabled select or
  // input. An input contains no fields, so the search finds nothing there and the focus falls back
  // to the input itself.
  const field = place?.matches('select') ? place : place?.querySelector<HTMLElement>(fields)
  // Scrolling comes first and the focus is then set without scrolling, since the browser's own
  // jump to a focused field could undo the centring.
  place?.scrollIntoView({ block: 'center' })
  ;(field ?? place)?.focus({ preventScroll: true })
}

function MissingStep({ missing: { text, fieldId } }: { missing: Missing }) {
  const sentence = (
    <>
      <CircleAlert className="ico" aria-hidden />
      <span>{text}</span>
    </>
  )
  // A button is used just where there is a place to go to, so keyboard users don't stop at steps
  // that lead nowhere.
  if (!fieldId) return <span className="award-missing">{sentence}</span>
  return (
    <button type="button" className="award-missing" onClick={() => goTo(fieldId)}>
      {sentence}
    </button>
  )
}

interface TransferReviewProps {
  encounter: Encounter
  preview: LootRecipients<Purse>
  /**
   * An empty list means that nothing stands in the way. The review and the bar agree only if the
   * caller gives both the same steps.
   */
  missing: readonly Missing[]
  /** It goes to a shared campaign that isn't open here. */
  isElsewhere: boolean
  onRename: () => void
}

/** Who gets what, and what has to be decided before. */
export function TransferReview({ encounter, preview, missing, isElsewhere, onRename }: TransferReviewProps) {
  // An empty missing list reads in two ways: with loot the review is ready to transfer, without
  // loot the encounter can merely be closed. The notes on who reads what and on the receipt are
  // shown only in the first case or while steps are still missing, as they depend on hasLoot
  // alone.
  return (
    <section className="award-beside" aria-label="Transfer reviewed loot">
      <RecipientPreview encounter={encounter} preview={preview} />
      <div>
        <h4 className="caps">Before transferring</h4>
        {missing.length === 0 ? (
          <p className="small">
            {hasLoot(encounter)
              ? 'Ready to transfer this saved review. Campaign permissions and recipients are checked again when you confirm.'
              : 'There is no loot to transfer. “Finish without loot” closes the encounter.'}
          </p>
        ) : (
          <ul>
            {missing.map((step) => (
              <li key={step.text}>
                <MissingStep missing={step} />
              </li>
            ))}
          </ul>
        )}
        {isElsewhere && (
          <p className="small">
            Current campaign turn and pending actions are checked by the server; resume this room to see their live
            status here.
          </p>
        )}
      </div>
      {hasLoot(encounter) && (
        <>
          <p className="small">
            The whole party reads who got what, the notes of identified items, and the name “
            {originalName(encounter.name)}”, which you can change in{' '}
            <TextButton onClick={onRename}>Builder &amp; generator</TextButton>. Only those who may spend from the party
            fund read what it gets. For a secret gift, use “Add loot” in Party.
          </p>
          <p className="small hint">
            This updates the selected players’ or party’s campaign inventory and ledger together. The stored receipt
            prevents this encounter from awarding twice, including after a connection failure. Transfer from the bar at
            the bottom of the screen. It stays in view while you review.
          </p>
        </>
      )}
    </section>
  )
}

/**
 * A plain string, for use inside a longer sentence. CountedLoot gives the same words as markup.
 */
const called = ({ name, quantity }: EncounterLoot) => `${name} × ${quantity}`

/**
 * An unassigned item is numbered by its place in encounter.loot, which indexOf finds by object
 * identity. The preview must therefore hold the very line objects of this encounter: the line at
 * index 2 reads as item 3, while a copy would give -1 and read as item 0.
 */
function RecipientPreview({ encounter, preview }: Pick<TransferReviewProps, 'encounter' | 'preview'>) {
  const { recipients, pool, unresolved, unresolvedCoins } = preview
  const isEmpty = recipients.length === 0 && !pool && unresolved.length === 0 && !unresolvedCoins
  // The largest coin amount sets the columns for the whole section, so that the amounts line up
  // from row to row. With recipients at 250 copper, no coins and 1200 copper it is 1200. The
  // leading 0 matters when there are no recipients, as Math.max without arguments gives -Infinity.
  const most = Math.max(0, ...recipients.map(({ coins }) => (coins ? coinsToCopper(coins) : 0)))
  return (
    <section className="award-gets" data-tone="paper" aria-label="Recipient award preview" style={columnsFor(most)}>
      <h4 className="caps">Recipient preview</h4>
      {isEmpty && <p className="small">No coins or items are attached to this award.</p>}
      <ul>
        {recipients.map(({ purse, coins, items }) => (
          <li key={purse.id}>
            {purse.kind === 'party' ? (
              <FantasyIcon ui="gift" size={24} className="fantasy-icon--plain" />
            ) : (
              <Person name={purse.name} portrait={purse.portrait} small />
            )}
            <span className="name">{purse.name}</span>
            {coins && (
              <span>
                <span className="read-aloud">Coins: {formatCoins(coins)}</span>
                <span aria-hidden>
                  <Worth copper={coinsToCopper(coins)} ruled />
                </span>
              </span>
            )}
            <Items items={items} />
          </li>
        ))}
        {pool && (
          <li>
            <FantasyIcon ui="gift" size={24} className="fantasy-icon--plain" />
            <span className="name">Treasure pool · {pool.fund?.name ?? 'no party fund'}</span>
            <Items items={pool.items} />
            <p className="award-note small hint">
              Party members can mark Need, Greed or Pass as soon as the transfer finishes.
            </p>
          </li>
        )}
        {unresolvedCoins && <Unassigned text="Coins need an existing recipient." />}
        {unresolved.map((line) => (
          <Unassigned
            key={line.id}
            text={`Unassigned item: ${called(line)}. Choose its recipient above (item ${encounter.loot.indexOf(line) + 1}).`}
          />
        ))}
      </ul>
    </section>
  )
}

/** The count never stands alone on the next line. */
export function CountedLoot({ line: { name, quantity } }: { line: EncounterLoot }) {
  return (
    <span>
      {name} <span className="whitespace-nowrap">× {quantity}</span>
    </span>
  )
}

function Items({ items }: { items: readonly EncounterLoot[] }) {
  // Somebody who gets coins but no items has no empty list in their row, which a screen reader
  // might announce.
  if (items.length === 0) return null
  return (
    <ul>
      {items.map((line) => (
        <li key={line.id}>
          <CountedLoot line={line} />
        </li>
      ))}
    </ul>
  )
}

/**
 * Renders a list item, so it has to stand directly inside a list.
 */
function Unassigned({ text }: { text: string }) {
  return (
    <li className="award-unassigned small">
      <CircleAlert className="ico" aria-hidden />
      <span>{text}</span>
    </li>
  )
}

interface TransferBarProps {
  encounter: Encounter
  preview: LootRecipients<Purse>
  missing: readonly Missing[]
  /** Who gets none of the coins that the others share. */
  leftOut: string
  isDirty: boolean
  isBusy: boolean
  /**
   * Awaited before the focus is moved; what it resolves to is ignored.
   */
  onSave: () => Promise<unknown>
  onTransfer: () => void
}

/** The transfer itself, always in reach. */
export function TransferBar(props: TransferBarProps) {
  // The bar has room for one step. The first one other than saving comes first, then the notice
  // about who is left out of the coins, then whatever heads the missing list, which is the request
  // to save if nothing else is missing. The notice doesn't block the transfer, because the button
  // looks at missing alone.
  const { encounter, preview, missing, leftOut, isDirty, isBusy, onSave, onTransfer } = props
  const transfer = useRef<HTMLButtonElement>(null)
  const save = async () => {
    // The save button is marked with aria-disabled rather than disabled, so it keeps the focus
    // while busy but can still be pressed. This check is what stops a second save.
    if (isBusy) return
    // Afterwards the focus moves only if it has dropped to the body, as happens when the focused
    // button is removed. If the save button is still there, or the user has gone to another field,
    // the focus stays where it is.
    await onSave()
    // The pressed button is gone: the next one takes the focus.
    if (document.activeElement === document.body) transfer.current?.focus({ preventScroll: true })
  }
  const { coins, loot } = encounter
  // Both amounts are in copper, so they can simply be added: coins of 1250 and items worth 300
  // make a total of 1550.
  const [copper, worth] = [coinsToCopper(coins), lootTotalCopper(loot)]
  // That something isn't saved, the button says already.
  const next =
    missing.find(({ text }) => text !== saveFirst) ?? (leftOut ? { text: leftOut, fieldId: coinFieldId } : missing[0])
  return (
    <FootBar label="Loot transfer" className="award-transfer">
      <p className="award-sum figure">
        <span>
          <span className="hint">Total</span> <strong>{formatCopper(copper + worth)}</strong>
        </span>
        <span className="award-aside hint">
          {formatCopper(copper)} coins · {countOf(loot.length, 'item')} worth {formatCopper(worth)}
        </span>
      </p>
      <div className="award-still">
        <span className="award-aside">{recipientSummary(preview)}</span>
        {next && <MissingStep missing={next} />}
      </div>
      <div className="award-buttons">
        {isDirty && (
          <Button variant="secondary" aria-disabled={isBusy} onClick={() => void save()}>
            Save review
          </Button>
        )}
        <Button ref={transfer} disabled={isBusy || missing.length > 0} onClick={onTransfer}>
          {hasLoot(encounter) ? 'Transfer loot once' : 'Finish without loot'}
        </Button>
      </div>
    </FootBar>
  )
}
