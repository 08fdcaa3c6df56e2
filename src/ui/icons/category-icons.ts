/** The emblem and the colour of each kind of thing. A dash: the usual gold. */
const table = {
  spellSchools: `
    abjuration magic-shield #81b7ef
    conjuration magic-portal #6bd7be
    divination crystal-ball #e8c978
    enchantment charm #e59fcb
    evocation fire-spell-cast #f39b72
    illusion double-face-mask #bca4ee
    necromancy skull-staff #aac77c
    transmutation transform #e5b17f`,
  creatureTypes: `
    aberration floating-tentacles #b89adf
    beast paw #b5c989
    celestial angel-wings #f1d284
    construct rock-golem #a6bacb
    dragon dragon-head #ed9c7b
    elemental flame-spin #78cddc
    fey fairy #91d0b7
    fiend daemon-skull #e79083
    giant giant #ceb18a
    humanoid cowled #d7b789
    monstrosity hydra #b8a1d8
    ooze slime #aaca74
    plant carnivorous-plant #93c98c
    undead death-skull #bdacca`,
  itemCategories: `
    adventuring-gear knapsack #ceb18a
    ammunition quiver #cbaa82
    armor breastplate #95bde3
    art mona-lisa -
    gem gems #75d9d0
    jewelry necklace #eac675
    land-vehicle old-wagon -
    mount horse-head -
    poison poison-bottle #acd36e
    potion standing-potion #dd8fb9
    ring ring #eac675
    rod winged-scepter -
    scroll scroll-unfurled #dac6a0
    service shaking-hands -
    shield round-shield #95bde3
    staff wizard-staff #bf9eec
    tools hammer-nails #aac4d6
    trade-good wooden-crate -
    wand fairy-wand #bf9eec
    waterborne-vehicle sailboat -
    weapon broadsword #edaa7b
    wondrous-item magic-swirl #c7a0ee`,
  conditions: `
    blinded blindfold -
    charmed charm -
    deafened hearing-disabled -
    exhaustion despair -
    frightened terror -
    grappled grab -
    incapacitated knocked-out-stars -
    invisible invisible -
    paralyzed padlock -
    petrified stone-bust -
    poisoned poison-bottle -
    prone falling -
    restrained manacles -
    stunned star-struck -
    unconscious sleepy -`,
  damageTypes: `
    acid acid #b5d87f
    bludgeoning warhammer -
    cold snowflake-1 #8bd7ef
    fire flame #f39b72
    force energy-arrow #b7a5ed
    lightning lightning-arc #e6d280
    necrotic death-skull #aac77c
    piercing arrowhead -
    poison poison-bottle #acd36e
    psychic psychic-waves #cc9ee8
    radiant sunbeams #f1d284
    slashing quick-slash -
    thunder sonic-shout #b5acdf`,
} as const

/**
 * Grows with the table: a new block there is a new group here. The maps below are keyed by plain
 * strings, so a misspelt group gives undefined at run time, not a type error.
 */
export type CategoryGroup = keyof typeof table

/**
 * Turns each line of the table into one row. "beast paw #b5c989" under creatureTypes becomes group
 * creatureTypes, category beast, icon paw.svg and color #b5c989. Trimming the block first keeps
 * its opening line break from becoming an empty row.
 */
const rows = Object.entries(table).flatMap(([group, text]) =>
  text
    .trim()
    .split('\n')
    .map((line) => {
      // The fields are split at single spaces, so a second space between two of them would shift
      // the rest and leave the icon empty. Names of several words need hyphens, as in
      // wondrous-item.
      const [category = '', icon = '', color = '-'] = line.trim().split(' ')
      return { group, category, icon: `${icon}.svg`, color }
    }),
)

/** By group, then by category. */
export const categoryIcons = new Map(
  Object.keys(table).map((group) => [
    group,
    new Map(rows.filter((row) => row.group === group).map(({ category, icon }) => [category, icon])),
  ]),
)

/**
 * For categories that have no entry in categoryColours, such as art or prone.
 */
export const defaultIconColor = '#ddbd7d'

/**
 * Keyed by category alone, without its group, so the last row wins where a name occurs twice.
 * Poison stands under both itemCategories and damageTypes and has #acd36e in each; give it two
 * colours and the one from damageTypes would count for both. Rows with a dash are left out, so
 * looking them up gives undefined.
 */
export const categoryColours = new Map(
  rows.filter(({ color }) => color !== '-').map(({ category, color }) => [category, color]),
)
