import type { Purse } from '#model/records/characters/purse.ts'
import { Button } from '#ui/controls/button.tsx'
import type { Toolbox } from '../tools/toolbox.ts'

interface OwnTokenLineProps {
  /** The player's character that has no token here yet. */
  character: Purse | undefined
  claim: Toolbox['claim']
}

/** Lets players put their own character on the map. */
export function OwnTokenLine({ character, claim }: OwnTokenLineProps) {
  if (!character) return null
  if (!claim.purseId)
    return (
      <Button variant="secondary" onClick={() => claim.start(character.id)}>
        Place my token
      </Button>
    )
  return (
    <p role="status" className="map-notice">
      Tap a square to place {character.name}.
      <button type="button" className="link" onClick={claim.cancel}>
        Cancel
      </button>
    </p>
  )
}
