import { iconRules } from './icon-rules.ts'

/** What the name of an item tells about its emblem. */
export const itemIconRules = iconRules(`
health-potion: potion of superior healing, potion of greater healing, potion of supreme healing, potion of healing
standing-potion: potion, elixir, philter
drink-me: tincture, draught, tonic, cordial
potion-ball: antitoxin, acid, vial
poison-bottle: poison, venom
remedy: salve, ointment, balm
first-aid-kit: healer s kit, medicine, bandage
invisible-face: ring of invisibility
ring: ring of protection, ring, signet
knapsack: bag of holding, backpack, knapsack, haversack
swap-bag: sack, bag
shiny-purse: pouch, purse
locked-chest: strongbox, chest, coffer
wooden-crate: crate, box
barrel: barrel, cask, keg
basket: basket
broadsword: longsword, sword, longblade
two-handed-sword: greatsword, claymore
gladius: shortsword, gladius
pointy-sword: rapier
sabers-choc: scimitar, sabre, saber
plain-dagger: dagger, dirk, knife
battle-axe: battleaxe, greataxe
wood-axe: hand axe, handaxe, hatchet, axe
warhammer: warhammer, maul
anvil: anvil, hinge, whetstone, tongs, piton, poker
horseshoe: horseshoe
wood-pile: timber, lumber, firewood
planks: planks, plank, boards
stone-pile: roof slate, slate, gravel
clay-brick: bricks, brick, roof tiles
grain: barley, wheat, rye
hammer-nails: hammer, nail, nails
flanged-mace: mace
spiked-mace: morningstar, flail
wood-club: greatclub, club, cudgel
barbed-spear: spear, javelin, pike, lance
halberd: halberd, glaive, polearm
trident: trident
scythe: scythe
sickle: sickle
whip: whip
crossbow: crossbow
pocket-bow: hand crossbow
bow-arrow: longbow, shortbow, bow
quiver: quiver, arrows, arrow
broadhead-arrow: bolt, bolts
slingshot: sling, slingshot
dart: dart, darts
fishing-net: net
chain-mail: chain mail, chain shirt, mail shirt, ring mail
scale-mail: scale mail, splint
breastplate: breastplate, plate armor, plate, cuirass, armor
leather-armor: studded leather, leather armor, leather, hide armor
round-shield: shield, buckler
visored-helm: helmet, helm
crown: crown, circlet, tiara
gauntlet: gauntlets, gauntlet
gloves: gloves, mittens
socks: socks
billed-cap: cap
belt-buckles: buckle
sewing-needle: needle
yarn: twine, thread
soap: soap
comb: comb
fork-knife-spoon: spoon
empty-wood-bucket: bucket
mason-jar: jar, crock
tooth: tooth
prayer-beads: beads, bead
leather-boot: leather boots, boots, boot, shoes
cloak: cloak, hood
cape: mantle, cape, fur
robe: robe, robes, vestments
clothes: clothes, tunic, shirt, costume
belt: leather belt, belt, girdle
bracers: bracers, bracelet
necklace: necklace, chain, locket
gem-pendant: cameo, amulet, pendant, talisman, periapt
pearl-necklace: pearls, pearl
earrings: earrings, brooch, clasp
cut-diamond: diamond, jewel
emerald: emerald, jade
gems: ruby, sapphire, opal, gem
crystal-ball: crystal ball, orb
floating-crystal: ioun stone
crystal-wand: crystal
fairy-wand: wand
wizard-staff: quarterstaff, staff
winged-scepter: scepter, sceptre, rod
scroll-unfurled: scroll, parchment, paper
spell-book: spellbook, grimoire, tome
book-cover: book, ledger, journal
quill-ink: ink, quill, pen
treasure-map: map, chart
wax-seal: seal, sealing wax
candle-light: candle, candles
primitive-torch: torch, torches
old-lantern: lantern, lamp
oil-can: lamp oil, oil
flint-spark: tinderbox, flint
rope-coil: rope, cord
grapple: grappling hook, hook
lockpicks: thieves, lockpick, lockpicks
manacles: manacles, shackles
crowbar: crowbar
ladder: ladder
war-pick: pick, pickaxe
trench-spade: shovel, spade
spyglass: spyglass, telescope
compass: compass
hourglass: hourglass
magnifying-glass: magnifying glass, lens
mirror-mirror: mirror
ringing-bell: bell
whistle: whistle
harp: lyre, harp
guitar: lute, viol
flute: flute, pipes
drum: drum
hunting-horn: horn
rolling-dices: dice
card-random: cards
camping-tent: tent
sleeping-bag: bedroll, blanket
cooking-pot: pot, cauldron
waterskin: waterskin, flask
meal: rations, ration, meal
sliced-bread: hard tack, bread, loaf, biscuit
cheese-wedge: cheese
butter: butter
egg-clutch: eggs, egg
fish-cooked: salt fish, fish
hot-meal: supper, breakfast, stew
grain-bundle: oats, hay, grain
meat: meat, ham
beer-stein: ale, beer, mead
wine-bottle: house red, vintage, wine, brandy
teapot-leaves: tea
honey-jar: honey
salt-shaker: salt, spice, spices
herbs-bundle: herbs, herb, willow, poppy, saffron, poultice
coins-pile: coins, coin
gold-bar: ingot, gold bar
horse-head: horse, pony, warhorse
donkey: mule, donkey
camel-head: camel
saddle: saddle, bridle, harness
old-wagon: wagon, cart, carriage
wood-canoe: rowboat
sailboat: ship, boat
family-house: house, cottage, rooms
bed: room, pallet
stable: stabling
key: key, keys
holy-symbol: holy symbol, reliquary
holy-water: holy water
painted-pottery: vase, urn
figurehead: statuette, idol, figurine
feather: feather, token
magic-lamp: magic lamp
magic-broom: broom
card-play: deck of
`)
