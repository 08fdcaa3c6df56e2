/*
 * Builds the starting profile of a smith from constants: three materials, two styles, and a sword
 * and an armor made of parts. The pieces are tied together by keys alone, as a part names its
 * materials by materialKey and madeParts later looks them up in the profile's list. Only the ids
 * and the names and units of materials vary between calls; the whole then goes through
 * smithProfileSchema.
 */
import type { PropertyMaterial } from '../../records/estates/property-recipe.ts'
import {
  type SmithItem,
  type SmithMaterial,
  type SmithPart,
  type SmithProfile,
  type SmithStyle,
  smithProfileSchema,
} from '../../records/smithing/smith-profile.ts'

const plain: SmithStyle = {
  key: 'plain',
  name: 'Plain',
  description: 'A clean, practical finish',
  copper: 0,
  days: 0,
}

const ornate: SmithStyle = {
  key: 'ornate',
  name: 'Ornate',
  description: 'Decorative hand-finished detailing',
  copper: 200,
  days: 1,
}

function material(materialKey: string, name: string, unitCopper: number): SmithMaterial {
  // The 20 pieces are a stock that madeParts checks against: a sword takes 4 of steel, for blade,
  // pommel, hilt and crossguard, if the customer brings none.
  return { materialKey, name, unit: 'piece', rarity: 'common', unitCopper, rarityMultiplier: 1, quantity: 20 }
}

/**
 * Each key that a part below names has to be in this list, or madeParts refuses the choice of it.
 */
const supplies = [material('steel', 'Steel', 100), material('wood', 'Timber', 25), material('leather', 'Leather', 50)]

function part(name: string, ...materialKeys: string[]): SmithPart {
  // The key comes from the name, so two parts of one item can't share a name: a search by key
  // would find only the first.
  return { key: name.toLowerCase(), name, quantity: 1, materialKeys, options: [plain, ornate] }
}

const sword: SmithItem = {
  key: 'sword',
  name: 'Custom sword',
  kind: 'weapon',
  baseCopper: 1000,
  laborCopper: 500,
  laborDays: 3,
  weight: 3,
  description: 'A sword made to the commissioned design.',
  parts: [
    part('Blade', 'steel'),
    part('Handle', 'wood', 'leather'),
    part('Pommel', 'steel'),
    part('Hilt', 'steel'),
    part('Crossguard', 'steel'),
  ],
}

const armor: SmithItem = {
  key: 'armor',
  name: 'Custom armor',
  kind: 'armor',
  baseCopper: 2000,
  laborCopper: 1000,
  laborDays: 5,
  weight: 20,
  description: 'Armor fitted to the commissioned design.',
  parts: [
    part('Plates', 'steel'),
    part('Helmet', 'steel'),
    part('Gauntlets', 'steel'),
    part('Lining', 'leather'),
    part('Straps', 'leather'),
    part('Buckles', 'steel'),
  ],
}

/**
 * A forge to begin with, which the DM makes their own. What the campaign calls steel already, it calls so, too: otherwise it
 * could never be saved.
 */
export function defaultSmithProfile(
  shopId: string,
  npcId: string,
  known: readonly PropertyMaterial[] = [],
): SmithProfile {
  return smithProfileSchema.parse({
    shopId,
    npcId,
    skill: 'journeyman',
    magicalForge: false,
    priceMultiplier: 1,
    valueMultiplier: 1,
    timeMultiplier: 1,
    quality: 'Sound, serviceable craftsmanship',
    engravingCopper: 100,
    engravingDays: 1,
    materials: supplies.map((supply) => {
      // Only name and unit are taken over; price, rarity and stock stay the forge's own. If the
      // campaign knows "steel" as "Iron" by the "bar", the forge sells Iron by the bar, still at
      // 100 copper.
      const { name, unit } = known.find(({ key }) => key === supply.materialKey) ?? supply
      return { ...supply, name, unit }
    }),
    items: [sword, armor],
    enchantments: [],
  } satisfies SmithProfile)
}
