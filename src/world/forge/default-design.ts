import type { SmithDesign } from '#model/records/smithing/smith-order.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'

/** What a customer begins with: the first style and material of every part, all from the smith's stock. */
export function defaultSmithDesign({ items }: Pick<SmithProfile, 'items'>, itemKey = items[0]?.key): SmithDesign {
  const item = items.find(({ key }) => key === itemKey)
  const parts = item?.parts ?? []
  return {
    itemKey: item?.key ?? '',
    name: item?.name ?? '',
    engraving: '',
    enchantmentKey: null,
    parts: parts.map(({ key, options, materialKeys }) => ({
      partKey: key,
      optionKey: options[0]?.key ?? '',
      materialKey: materialKeys[0] ?? '',
      holdingId: null,
    })),
  }
}
