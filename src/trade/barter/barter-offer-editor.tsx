import { ArrowRightLeft, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { randomId } from '#contract/cryptography.ts'
import { tellOutcome } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BarterTrade } from '#model/records/npcs/barter-trade.ts'
import { actsInBarter, barterLots, barterParticipants, npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { type SearchOption, SearchSelect } from '#ui/controls/search-select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import {
  emptyTray,
  goneFromTray,
  sideOfTray,
  type Tray,
  trayCounts,
  trayOfSide,
  trayValue,
} from '#world/counter/tray.ts'
import { BarterInventoryPicker, type BarterSideProps, trayTitles } from './inventory-picker.tsx'
import { BarterParticipantCard, ParticipantFace, participantName } from './participant-card.tsx'

interface BarterOfferEditorProps {
  table: CampaignTable
  /** The offer that is answered; none for a new one. */
  offer?: BarterTrade | undefined
  close: () => void
}

function goneText(now: BarterTrade | undefined): string {
  if (now?.status === 'pending') return 'This offer was changed meanwhile. Close this one, and answer it as it is now.'
  return `This offer was ${now?.status ?? 'deleted'} meanwhile. Close it, and make a new one.`
}

interface Side extends BarterSideProps {
  place: 'left' | 'right'
  purseId: string
  /** Whose side it is can be chosen. */
  choice: false | { label: string; options: SearchOption[]; onChange: (purseId: string) => void }
}

/** Two trays face each other on the counter; nothing moves until the other side accepts them as they are. */
export function BarterOfferEditor({ table, offer, close }: BarterOfferEditorProps) {
  const seat = useSeat()
  const participants = barterParticipants(table, seat)
  const own = participants.filter(({ id }) => actsInBarter(table, seat, id))
  const [leftId, setLeftId] = useState(offer?.left.purseId ?? chosenOrOnly(own)?.id ?? '')
  const others = participants.filter(({ id }) => id !== leftId)
  const [rightId, setRightId] = useState(offer?.right.purseId ?? chosenOrOnly(others)?.id ?? '')
  const [left, setLeft] = useState<Tray>(offer ? trayOfSide(offer.left) : emptyTray)
  const [right, setRight] = useState<Tray>(offer ? trayOfSide(offer.right) : emptyTray)
  const [newId] = useState(randomId)
  const [note, setNote] = useState(offer?.note ?? '')
  /** A phone shows one side at a time: first the one where somebody has to be chosen, or whoever answers. */
  const [shown, show] = useState<Side['place']>(
    (offer ? offer.awaitingId === rightId : leftId !== '' && rightId === '') ? 'right' : 'left',
  )
  const form = useCommandForm({ done: 'Recorded.', failed: 'The action failed. Your draft is retained.' })
  const written = JSON.stringify([trayCounts(left), trayCounts(right), note])
  const [unwritten] = useState(written)
  const isChanged = written !== unwritten
  useDraftGuard(isChanged, 'barter offer')
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => heading.current?.focus({ preventScroll: true }), [])

  const rightLots = barterLots(table, seat, rightId, offer?.right)
  const isAsk = rightLots.length === 0 && !npcOf(table, rightId) && !actsInBarter(table, seat, rightId)
  const chooseRight = (id: string) => {
    setRightId(id)
    setRight(emptyTray)
  }
  const sides: readonly [Side, Side] = [
    {
      place: 'left',
      name: participantName(table, leftId),
      direction: 'offer',
      purseId: leftId,
      lots: barterLots(table, seat, leftId, offer?.left),
      tray: left,
      setTray: setLeft,
      choice: !offer &&
        own.length > 1 && {
          label: 'Your offering account',
          options: own.map(({ id, name }) => ({ value: id, label: name })),
          onChange: (id) => {
            setLeftId(id)
            setLeft(emptyTray)
            if (id === rightId) chooseRight('')
          },
        },
    },
    {
      place: 'right',
      name: participantName(table, rightId),
      direction: 'request',
      purseId: rightId,
      lots: rightLots,
      tray: right,
      setTray: setRight,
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
  const clear = () => {
    setLeft(emptyTray)
    setRight(emptyTray)
    setNote('')
  }
  const askToClose = async () => {
    const question = { title: 'Close this unsaved offer?', tone: 'discard', confirmLabel: 'Discard offer' } as const
    if (!isChanged || (await askConfirm(question))) close()
  }
  const submit = () => {
    // What is wrong has to be in sight.
    const lacking = sides.find(({ tray, lots }) => goneFromTray(tray, lots).length > 0)
    if (lacking) show(lacking.place)
    return {
      kind: 'trade-offer' as const,
      tradeId: offer?.id ?? newId,
      revision: offer?.revision ?? null,
      actorId: offer?.awaitingId ?? leftId,
      left: sideOfTray(leftId, left),
      right: sideOfTray(rightId, right),
      note,
    }
  }
  /** What became of the answered offer while the answer was written. */
  const now = offer && findById(table.journal.world?.trades ?? [], offer.id)
  const isGone = offer !== undefined && !form.isBusy && now?.revision !== offer.revision
  const gone = isGone && goneText(now)
  const title = offer ? 'Review counteroffer' : 'Propose a barter'
  return (
    <form
      className="barter-editor"
      aria-label={title}
      onInput={form.hush}
      onSubmit={(event) => {
        event.preventDefault()
        void form.send(submit, (_, outcome) => {
          tellOutcome(outcome, offer ? 'Counteroffer sent.' : 'Barter offer sent.')
          close()
        })
      }}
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
              // The browser points at the field that is wrong, as soon as it can be seen.
              onInvalidCapture={() => flushSync(() => show(side.place))}
            >
              <BarterParticipantCard
                table={table}
                id={side.purseId}
                large
                showBalance={actsInBarter(table, seat, side.purseId)}
              >
                {side.choice && (
                  <div className="field">
                    <span className="label">{side.choice.label}</span>
                    <SearchSelect required value={side.purseId} {...side.choice} />
                  </div>
                )}
              </BarterParticipantCard>
              {side.purseId && <BarterInventoryPicker key={side.purseId} {...side} />}
            </section>
          ))}
        </div>
        <div className="barter-terms">
          <FormField
            label="Barter note"
            hint="Review both offer trays. Nothing moves until the recipient accepts. The other side must accept this exact offer. Submitting a counteroffer makes them the recipient again. Saved item values and coins; participants agree the terms."
          >
            <TextArea
              rows={2}
              maxLength={1000}
              value={note}
              onChange={({ currentTarget }) => setNote(currentTarget.value)}
            />
          </FormField>
          <Button variant="ghost" onClick={clear}>
            Clear offer trays
          </Button>
        </div>
        <FootBar label="Both offers" className="barter-settle">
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
    </form>
  )
}
