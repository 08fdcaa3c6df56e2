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
  return { materialKey, name, unit: 'piece', rarity: 'common', unitCopper, rarityMultiplier: 1, quantity: 20 }
}

function part(name: string, ...materialKeys: string[]): SmithPart {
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

/** A forge to begin with, which the DM makes their own. */
export function defaultSmithProfile(shopId: string, npcId: string): SmithProfile {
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
    materials: [material('steel', 'Steel', 100), material('wood', 'Timber', 25), material('leather', 'Leather', 50)],
    items: [sword, armor],
    enchantments: [],
  } satisfies SmithProfile)
}
