import { useState } from 'react'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { type Store, useOwnStore } from '#platform/store.ts'
import { useChanged } from '#platform/use-changed.ts'

export interface SelectionBox {
  readonly a: MapPoint
  readonly b: MapPoint
}

/** Which tokens the tools and panels are about. */
export interface TokenSelection {
  readonly ids: readonly string[]
  /** Selects these and no others; the focus is the one that was meant last. */
  select: (tokenIds: readonly string[], focus?: string) => void
  /** Selects a token from a list, or by keyboard. */
  choose: (tokenId: string, additive?: boolean) => void
  /** Opens what tells of the selected tokens. */
  inspect: () => void
  /** The rectangle that is drawn around tokens. */
  box: Store<SelectionBox | undefined>
  /** On phones, each tap adds a token. */
  isAdding: boolean
  setAdding: (on: boolean) => void
}

interface TokenSelectionInput {
  /** Another map came: nothing of the last one stays selected. */
  isOtherMap: boolean
  /** The token that was chosen elsewhere, such as in a list. */
  selectedToken: string
  onTokenSelect: (tokenId: string) => void
  /** A token was chosen to be looked at. */
  onInspect?: (() => void) | undefined
}

const noTokens: readonly string[] = []

export function useTokenSelection(input: TokenSelectionInput): TokenSelection {
  const { isOtherMap, selectedToken, onTokenSelect, onInspect } = input
  const [ids, setIds] = useState(noTokens)
  const [isAdding, setAdding] = useState(false)
  const box = useOwnStore<SelectionBox | undefined>(() => undefined)
  if (isOtherMap) setIds(noTokens)
  if (useChanged(selectedToken, '')) {
    if (!selectedToken) setIds(noTokens)
    else if (isOtherMap || !ids.includes(selectedToken)) setIds([selectedToken])
  }

  const select: TokenSelection['select'] = (tokenIds, focus = tokenIds[0] ?? '') => {
    setIds(tokenIds)
    onTokenSelect(focus)
  }
  const inspect = () => onInspect?.()
  return {
    ids,
    select,
    choose(tokenId, additive = false) {
      if (!additive) {
        select([tokenId])
        return inspect()
      }
      const rest = ids.filter((id) => id !== tokenId)
      return rest.length < ids.length ? select(rest) : select([...ids, tokenId], tokenId)
    },
    inspect,
    box,
    isAdding,
    setAdding,
  }
}
