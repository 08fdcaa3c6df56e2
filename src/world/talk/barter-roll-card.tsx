/*
 * Draws one barter attempt's roll from what the attempt already holds; nothing is rolled here. The
 * roll gives the dice and the total, the quote gives the DC, the bonus and the advantage. While
 * the dice still fall, faces and outcome are withheld, for screen readers too. A miss reads
 * "Missed by" while a counter-offer stands unaccepted, and "Failure" otherwise.
 */
import { Check, CircleDashed, X } from 'lucide-react'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import { advantageLabels, signedBonus } from './lines.ts'

/** What the dice said; it can't be rolled again. */
export function BarterRollCard({ attempt, isRolling = false }: { attempt: NpcBarterAttempt; isRolling?: boolean }) {
  const { roll, quote, counterCopper, status } = attempt
  if (!roll) return null
  const { dice, kept, total, source } = roll
  const { dc, bonus, advantage } = quote
  const isPair = dice.length === 2
  // Compared by place and not by value: with 5 and 5 the first counts as kept and the second as
  // dropped, where a comparison of faces would mark both as kept.
  const keptPlace = dice.indexOf(kept)
  // Zero or less is a success, so meeting the DC is enough. A total of 10 against DC 12 is missed
  // by 2.
  const missed = dc - total
  // For screen readers, as the drawn dice are hidden from them. A roll of 3 and 5 with advantage
  // gives "Advantage: rolled 3 and 5, kept 5".
  const told = isPair ? `${advantageLabels[advantage]}: rolled ${dice.join(' and ')}, kept ${kept}` : `Rolled ${kept}`
  return (
    <div className="talk-roll" data-tone="paper">
      <p className="talk-roll-head">
        <span>Charisma (Persuasion)</span>
        <strong>DC {dc}</strong>
      </p>
      <p className="talk-dice">
        <span className="read-aloud">{isRolling ? 'Rolling' : told}</span>
        {dice.map((face, index) => (
          <span key={index} aria-hidden data-dropped={isPair && index !== keptPlace ? '' : undefined}>
            <b>{isRolling ? '?' : face}</b>
            {isPair && !isRolling && <small>{index === keptPlace ? 'kept' : 'dropped'}</small>}
          </span>
        ))}
      </p>
      {isRolling ? (
        <p>Rolling…</p>
      ) : (
        <div>
          <p>
            {isPair && `${advantageLabels[advantage]}: kept `}
            {kept} {signedBonus(bonus)} = <strong>{total}</strong> against DC {dc}
          </p>
          <p className="talk-outcome">
            {missed <= 0 ? (
              <>
                <Check className="ico" aria-hidden /> Success
              </>
            ) : counterCopper !== undefined && status !== 'accepted' ? (
              <>
                <CircleDashed className="ico" aria-hidden /> Missed by {missed}
              </>
            ) : (
              <>
                <X className="ico" aria-hidden /> Failure
              </>
            )}
          </p>
        </div>
      )}
      <p className="small hint talk-roll-foot">
        Rolled by {source === 'server' ? 'the room server' : "the DM's device"} · cannot be re-rolled
      </p>
    </div>
  )
}
