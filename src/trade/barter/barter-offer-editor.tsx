/*
 * Lets somebody propose a barter or answer one with a counteroffer. What is written lives in a
 * `useDraft` draft, from which the two trays are rebuilt at each render; changes to a tray go back
 * into the draft in a form that can be stored. `sides` gathers what both halves of the screen
 * need, and `submit` turns the trays into a `trade-offer` command. Meanwhile the trade is looked
 * up in the table again, so that an offer which changed or was already sent is noticed before it
 * is sent once more.
 */
import { ArrowRightLeft, X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { randomId } from '#contract/cryptography.ts'
import { tellOutcome } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BarterTrade, TradeSide } from '#model/records/npcs/barter-trade.ts'
import { actsInBarter, barterLots, barterParticipants, npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { type SearchOptions, SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import {
  emptyTray,
  goneFromTray,
  type Laid,
  sideOfTray,
  type Tray,
  trayOfSide,
  trayValue,
} from '#world/counter/tray.ts'
import { BarterInventoryPicker, type BarterSideProps, trayTitles } from './inventory-picker.tsx'
import { BarterParticipantCard, ParticipantFace, participantName } from './participant-card.tsx'

interface BarterOfferEditorProps {
  table: CampaignTable
  /** The offer that is answered; none for a new one. */
  offer?: BarterTrade | undefined
  /** Whom a new one is for, unless somebody else is chosen. */
  partnerId?: string | undefined
  close: () => void
}

/**
 * The order of the cases matters: a new offer that did arrive is usually pending itself, and would
 * otherwise be told as one that somebody changed.
 */
function goneText(now: BarterTrade | undefined, isNew: boolean): string {
  // The line broke before the answer came.
  if (isNew) return 'This offer was sent. Close this one: it is among the others.'
  if (now?.status === 'pending') return 'This offer was changed meanwhile. Close this one, and answer it as it is now.'
  // Somebody else speaks for that side by now.
  if (!now) return 'This offer isn’t yours to answer any more. Close it.'
  // The trade's status goes into the sentence as it is, so it has to read as a word there.
  return `This offer was ${now.status} meanwhile. Close it, and make a new one.`
}

/** Whoever gives away one of several that are alike has offered another one of them since then: it lies in the same place. */
function asItLies(side: TradeSide, answered?: TradeSide, now?: TradeSide): TradeSide {
  // Matches by position: if the answered offer held A and B and now holds A and C, a written B ×2
  // is sent as C ×2. The quantity stays the one that was written. Goods that the answered offer
  // didn't have get -1, find nothing, and go out unchanged, as do those of a new offer.
  const items = side.items.map((item) => {
    const place = answered?.items.findIndex(({ holdingId }) => holdingId === item.holdingId) ?? -1
    return { ...item, ...now?.items[place], quantity: item.quantity }
  })
  return { ...side, items }
}

/**
 * What one half of the screen needs, whether it offers or requests. It is spread into the
 * inventory picker as a whole.
 */
interface Side extends BarterSideProps {
  place: 'left' | 'right'
  purseId: string
  /** Whose side it is can be chosen. */
  choice: false | { label: string; options: SearchOptions; onChange: (purseId: string) => void }
}

interface WrittenOffer {
  /** An offer that is sent again is the same one. */
  newId: string
  leftId: string
  rightId: string
  left: KeptTray
  right: KeptTray
  note: string
}

/** A tray as the device can keep it. */
interface KeptTray {
  copper: number
  picked: readonly Laid[]
}

/**
 * A tray's `Map` is flattened to a plain list here, and `trayOfKept` builds it again. The keys
 * aren't stored because they can be read from the lots.
 */
const keptTray = ({ copper, picked }: Tray): KeptTray => ({ copper, picked: [...picked.values()] })
/**
 * Keyed by the lot's id, so a lot that stood in the list twice would be left with its last entry.
 */
const trayOfKept = ({ copper, picked }: KeptTray): Tray => ({
  copper,
  picked: new Map(picked.map((laid) => [laid.lot.id, laid])),
})
const nothingLaid = keptTray(emptyTray)

/** Two trays face each other on the counter; nothing moves until the other side accepts them as they are. */
export function BarterOfferEditor({ table, offer, partnerId, close }: BarterOfferEditorProps) {
  const seat = useSeat()
  const participants = barterParticipants(table, seat)
  // Those the seat may act for; more than one of them makes the left side a choice.
  const own = participants.filter(({ id }) => actsInBarter(table, seat, id))
  const othersThan = (leftId: string) => participants.filter(({ id }) => id !== leftId)
  // The key holds the revision, so an answer written to revision 3 isn't brought back for revision
  // 4. New offers share one key, whoever they are for, which is why the partner is checked again
  // below.
  const edit = useDraft<WrittenOffer>({
    form: offer ? `barter/${offer.id}/${offer.revision}` : 'barter/new',
    subject: 'barter offer',
    // An answer starts from both trays as they were offered, and keeps their sides. For a new
    // offer an empty id means that nobody is chosen yet.
    blank: () => {
      const firstId = offer?.left.purseId ?? chosenOrOnly(own)?.id ?? ''
      return {
        newId: randomId(),
        leftId: firstId,
        rightId: offer?.right.purseId ?? chosenOrOnly(othersThan(firstId), partnerId)?.id ?? '',
        left: offer ? keptTray(trayOfSide(offer.left)) : nothingLaid,
        right: offer ? keptTray(trayOfSide(offer.right)) : nothingLaid,
        note: offer?.note ?? '',
      }
    },
  })
  const { newId, leftId, rightId, note } = edit.draft
  const [left, right] = [trayOfKept(edit.draft.left), trayOfKept(edit.draft.right)]
  const others = othersThan(leftId)
  // False for a new offer, which awaits nobody. When true, the right side gives and the left is
  // asked, so the directions below trade places.
  const isRightAnswering = offer?.awaitingId === rightId
  /** A phone shows one side at a time: first the one where somebody has to be chosen, or whoever answers. */
  const [shown, show] = useState<Side['place']>(
    isRightAnswering || (!offer && leftId !== '' && rightId === '') ? 'right' : 'left',
  )
  const form = useCommandForm()
  const heading = useRef<HTMLHeadingElement>(null)
  // Moves the focus into the editor once, when it appears. The heading can take it because of its
  // `tabIndex` of -1.
  useEffect(() => heading.current?.focus({ preventScroll: true }), [])

  const rightLots = barterLots(table, seat, rightId, offer?.right)
  // True when the right side's goods can't be seen: no lots came back, and it is neither an NPC
  // nor somebody this seat acts for. The picker then gets an explanation to show.
  const isAsk = rightLots.length === 0 && !npcOf(table, rightId) && !actsInBarter(table, seat, rightId)
  // The tray is emptied together with the change, since what lay in it belonged to whoever was
  // chosen before.
  const chooseRight = (id: string) => edit.change({ rightId: id, right: nothingLaid })
  // An earlier page may have left an offer to somebody else than whose page one comes from by now.
  const turnToPartner = useEffectEvent(() => {
    // Searched among the others, so somebody who is already on the left can't become their own
    // partner.
    const partner = offer ? undefined : findById(others, partnerId ?? '')
    // If the draft is for this partner already, it is left alone, and the goods laid on the right
    // stay.
    if (partner && partner.id !== rightId) chooseRight(partner.id)
  })
  // Depends on nothing but whether a draft was brought back. The effect event reads the current
  // partner and draft without making them reasons to run again, which would undo a later choice of
  // somebody else.
  useEffect(() => {
    if (edit.isBroughtBack) turnToPartner()
  }, [edit.isBroughtBack])
  const sides: readonly [Side, Side] = [
    {
      place: 'left',
      name: participantName(table, leftId),
      direction: isRightAnswering ? 'request' : 'offer',
      purseId: leftId,
      lots: barterLots(table, seat, leftId, offer?.left),
      tray: left,
      setTray: (tray) => edit.change({ left: keptTray(tray) }),
      choice: !offer &&
        own.length > 1 && {
          label: 'Who offers',
          options: own,
          onChange: (id) => {
            edit.change({ leftId: id, left: nothingLaid })
            // Nobody barters with themselves: whoever moves to the left leaves the right, and
            // somebody else has to be chosen there.
            if (id === rightId) chooseRight('')
          },
        },
    },
    {
      place: 'right',
      name: participantName(table, rightId),
      direction: isRightAnswering ? 'offer' : 'request',
      purseId: rightId,
      lots: rightLots,
      tray: right,
      setTray: (tray) => edit.change({ right: keptTray(tray) }),
      choice: !offer && {
        label: 'Other participant',
        options: others.map(({ id, name }) => ({ value: id, label: npcOf(table, id) ? `${name} (NPC)` : name })),
        onChange: chooseRight,
      },
      hidden: isAsk
        ? 'The other player adds their own goods in a counteroffer. Their private inventory is not displayed.'
        : undefined,
    },
  ]
  // Both participants and the offer's id stay; just the goods, coins and note go.
  const clear = () => edit.change({ left: nothingLaid, right: nothingLaid, note: '' })
  const askToClose = async () => {
    const question = { title: 'Close this unsaved offer?', tone: 'discard', confirmLabel: 'Discard offer' } as const
    // Asks only if something would be lost: an untouched draft closes at once, and so does a new
    // offer that turns out to have been sent.
    if (edit.isDirty && !isSent && !(await askConfirm(question))) return
    edit.discard()
    close()
  }
  /** What became of the answered offer while the answer was written, or of a new one whose answer was lost. */
  const now = findById(table.journal.world?.trades ?? [], offer?.id ?? newId)
  // Builds the command from the trays at the moment of sending. A new offer has no revision and
  // comes from the left side; an answer names the revision it replies to and comes from whoever
  // was awaited.
  const submit = () => {
    // What is wrong has to be in sight.
    const lacking = sides.find(({ tray, lots }) => goneFromTray(tray, lots).length > 0)
    if (lacking) show(lacking.place)
    return {
      kind: 'trade-offer' as const,
      tradeId: offer?.id ?? newId,
      revision: offer?.revision ?? null,
      actorId: offer?.awaitingId ?? leftId,
      left: asItLies(sideOfTray(leftId, left), offer?.left, now?.left),
      right: asItLies(sideOfTray(rightId, right), offer?.right, now?.right),
      note,
    }
  }
  // An answer to revision 3 is gone when the trade stands at 4 or can't be found. For a new offer
  // both sides are undefined until the trade turns up. While the form is busy the change may be
  // its own, so it doesn't count yet.
  const isGone = !form.isBusy && now?.revision !== offer?.revision
  // A new offer found in the table under its own id has arrived, even if no answer to the sending
  // did.
  const isSent = isGone && !offer
  const gone = isGone && goneText(now, isSent)
  const title = offer ? 'Review counteroffer' : 'Propose a barter'
  return (
    <Form
      className="barter-editor"
      aria-label={title}
      onInput={form.hush}
      onSend={() =>
        form.send(submit, (outcome) => {
          // Dropped before closing, so that the next new offer starts with empty trays and an id
          // of its own; the old id would point at the trade just sent.
          edit.discard()
          tellOutcome(outcome, offer ? 'Counteroffer sent.' : 'Barter offer sent.')
          close()
        })
      }
    >
      <fieldset disabled={form.isBusy}>
        <header className="barter-head">
          <FantasyIcon ui="Barter" className="fantasy-icon--plain" />
          <h2 ref={heading} tabIndex={-1} className="heading">
            {title}
          </h2>
          <Badge>Barter</Badge>
          <IconButton label="Close offer editor" className="ml-auto" onClick={askToClose}>
            <X className="ico" aria-hidden />
          </IconButton>
        </header>
        <div role="group" aria-label="Side of the table" className="barter-flip">
          {sides.map(({ place, name, purseId, direction }) => (
            <button key={place} type="button" aria-pressed={place === shown} onClick={() => show(place)}>
              <ParticipantFace table={table} id={purseId} small />
              <span>
                <strong>{name}</strong>
                <span className="block">{trayTitles[direction]}</span>
              </span>
            </button>
          ))}
        </div>
        <div className="barter-sides">
          {sides.map((side) => (
            <section
              key={side.place}
              aria-label={side.name}
              className={side.place === shown ? undefined : 'barter-away'}
              // The browser points at the first field that is wrong, as soon as it can be seen.
              onInvalidCapture={(event) => {
                // The first invalid input of both sides, since the parent holds the two sections.
                // `invalid` doesn't bubble, so it has to be caught on the way down.
                const first = event.currentTarget.parentElement?.querySelector('input:invalid')
                // The side must be on screen before this handler returns, because the browser
                // focuses the field right afterwards; an ordinary state update could come too
                // late. The other fields' events are cancelled, so that their messages don't
                // compete with the first.
                if (event.target === first) flushSync(() => show(side.place))
                else if (first) event.preventDefault()
              }}
            >
              <BarterParticipantCard
                table={table}
                id={side.purseId}
                large
                // Whoever only speaks for one of the world's people isn't told what that one has.
                showBalance={seat.role === 'dm' || seat.purseIds.includes(side.purseId)}
              >
                {side.choice && <SearchSelectField required value={side.purseId} {...side.choice} />}
              </BarterParticipantCard>
              {side.purseId && <BarterInventoryPicker key={side.purseId} {...side} />}
            </section>
          ))}
        </div>
        <div className="barter-terms">
          <LongTextField
            label="Barter note"
            hint="Review both offer trays. Nothing moves until the recipient accepts. The other side must accept this exact offer. Submitting a counteroffer makes them the recipient again. Saved item values and coins; participants agree the terms."
            rows={2}
            maxLength={1000}
            {...edit.field('note')}
          />
          <Button variant="ghost" onClick={clear}>
            Clear offer trays
          </Button>
        </div>
        <FootBar label="Both offers" className="barter-settle">
          <DraftNotice of={edit} />
          <ErrorLine>{gone || form.error}</ErrorLine>
          <p className="barter-both">
            {sides.map(({ place, name, purseId, tray }, index) => (
              <span key={place}>
                {index > 0 && <ArrowRightLeft className="both-ways" aria-hidden />}
                <ParticipantFace table={table} id={purseId} small />
                <span className="read-aloud">{name}: </span>
                <strong>{formatCopper(trayValue(tray))}</strong>
              </span>
            ))}
          </p>
          <Button type="submit">{offer ? 'Send counteroffer' : 'Send barter offer'}</Button>
        </FootBar>
      </fieldset>
    </Form>
  )
}
