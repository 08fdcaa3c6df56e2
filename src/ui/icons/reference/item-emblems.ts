/** By category: an emblem and the items that it stands for. All others have theirs from a word in their name. */
export const itemEmblems = {
  weapon: `
straight-pipe: Blowgun
musket: Musket
crossed-pistols: Pistol
double-dragon: Dragon Slayer
energy-sword: Flame Tongue
giant: Giant Slayer
sun-spear: Sun Blade
spinning-sword: Dancing Sword
thor-hammer: Dwarven Thrower; Hammer of Thunderbolts
frozen-arrow: Frost Brand
sword-hilt: Defender
winged-sword: Holy Avenger
clover: Luck Blade
striped-sword: Nine Lives Stealer
bow-string: Oathbow
decapitation: Vorpal Sword
bloody-sword: Sword of Wounding
marrow-drain: Sword of Life Stealing
serrated-slash: Sword of Sharpness
dripping-blade: Dagger of Venom
lightning-branches: Javelin of Lightning
harpoon-trident: Trident of Fish Command
holy-symbol: Mace of Disruption
mace-head: Mace of Smiting
dread-skull: Mace of Terror`,
  armor: `
sleeveless-jacket: Padded Armor
fur-shirt: Hide Armor
lamellar: Ring Mail
abdominal-armor: Half Plate Armor
layered-armor: Splint Armor
armor-downgrade: Armor of Vulnerability
armor-upgrade: Armor of Invulnerability
daemon-skull: Demon Armor
dorsal-scales: Dragon Scale Mail
dwarf-king: Dwarven Plate
floating-ghost: Plate Armor of Etherealness
mail-shirt: Elven Chain`,
  shield: `
shield-bounces: Animated Shield
arrows-shield: Arrow-Catching Shield
magic-shield: Spellguard Shield
magnet: Shield of Missile Attraction`,
  ammunition: `
cannon-ball: Bullets, Firearm (10)
arrow-flights: Arrow of Slaying
stone-pile: Sling Bullet; Bullets, Sling (20)`,
  'adventuring-gear': `
abacus: Abacus
spiked-ball: Ball Bearings (bag of 1,000)
bowl-spiral: Jug or Pitcher; Jug
lock-spy: Lock
pulley-hook: Block and Tackle
square-bottle: Bottle, Glass
caltrops: Caltrops (bag of 20)
linked-rings: Chain (10 feet)
chisel: Chalk (1 piece)
carabiner: Climber’s Kit
fishing-pole: Fishing Tackle
match-tip: Alchemist’s Fire (flask)
beer-stein: Flask or Tankard
wolf-trap: Hunting Trap
camp-cooking-pot: Mess Kit
oil-can: Oil (flask)
papers: Paper (one sheet)
perfume-bottle: Perfume (vial)
wood-stick: Pole (10-foot)
ram-profile: Ram, Portable
scales: Scale, Merchant’s
spikes: Spikes, Iron (10)
rolled-cloth: Blanket
yarn: String
eyedropper: Acid (vial)
drink-me: Antitoxin (vial)
round-bottom-flask: Vial`,
  'spellcasting-focus': `
eagle-emblem: Emblem
fruiting: Sprig of Mistletoe
totem: Totem
wood-stick: Yew Wand`,
  'equipment-pack': `
robber-mask: Burglar’s Pack
scroll-quill: Diplomat’s Pack
dungeon-gate: Dungeoneer’s Pack
drama-masks: Entertainer’s Pack
light-backpack: Explorer’s Pack
prayer: Priest’s Pack
book-pile: Scholar’s Pack`,
  tools: `
fizzing-flask: Alchemist’s Supplies
hops: Brewer’s Supplies
quill: Calligrapher’s Supplies
hand-saw: Carpenter’s Tools
treasure-map: Cartographer’s Tools
walking-boot: Cobbler’s Tools
ladle: Cook’s Utensils
glass-shot: Glassblower’s Tools
diamond-ring: Jeweler’s Tools
animal-hide: Leatherworker’s Tools
trowel: Mason’s Tools
paint-brush: Painter’s Supplies
painted-pottery: Potter’s Tools
blacksmith: Smith’s Tools
gears: Tinker’s Tools
sewing-string: Weaver’s Tools
froe-and-mallet: Woodcarver’s Tools
domino-mask: Disguise Kit
scroll-quill: Forgery Kit
pestle-mortar: Herbalism Kit
sextant: Navigator’s Tools
death-juice: Poisoner’s Kit
card-random: Playing Card Set
bagpipes: Bagpipes
harp: Dulcimer
pan-flute: Pan Flute
clarinet: Shawm
violin: Viol`,
  mount: `
elephant-head: Elephant
labrador-head: Mastiff`,
  'land-vehicle': `
chariot: Chariot
old-wagon: Sled`,
  'waterborne-vehicle': `
galley: Galley
small-fishing-sailboat: Keelboat
drakkar: Longship
galleon: Sailing Ship
pirate-cannon: Warship
paper-boat: Folding Boat`,
  'trade-good': `
round-straw-bale: Feed (per day)
shoulder-bag: Saddlebags
flour: Flour (1 lb.)
chicken: Chicken
metal-bar: Iron, 1 lb.; Copper, 1 lb.
gold-bar: Gold, 1 lb.; Silver, 1 lb.; Platinum, 1 lb.
rolled-cloth: Canvas (1 sq. yd.); Linen (1 sq. yd.); Silk (1 sq. yd.)
cotton-flower: Cotton Cloth (1 sq. yd.)
powder: Ginger (1 lb.); Cinnamon (1 lb.)
hot-spices: Pepper (1 lb.); Cloves (1 lb.)
goat: Goat
sheep: Sheep
pig: Pig
cow: Cow
bull: Ox`,
  potion: `
vial: Philter of Love
paw-heart: Potion of Animal Friendship
third-eye: Potion of Clairvoyance
mountain-climbing: Potion of Climbing
feathered-wing: Potion of Flying
dust-cloud: Potion of Gaseous Form
tree-growth: Potion of Growth
lion: Potion of Heroism
invisible: Potion of Invisibility
thought-bubble: Potion of Mind Reading
poison-bottle: Potion of Poison
sprint: Potion of Speed
bubbles: Potion of Water Breathing
droplets: Oil of Slipperiness
floating-ghost: Oil of Etherealness
sharp-axe: Oil of Sharpness`,
  ring: `
paw-print: Ring of Animal Influence
djinn: Ring of Djinni Summoning
flame-spin: Ring of Elemental Command
dodging: Ring of Evasion
feather: Ring of Feather Falling
breaking-chain: Ring of Free Action
jump-across: Ring of Jumping
skull-ring: Ring of Mind Shielding
flame: Ring of Warmth
fire-ring: Ring of Resistance (Fire)
globe-ring: Ring of Protection
regeneration: Ring of Regeneration
falling-star: Ring of Shooting Stars
ring-box: Ring of Spell Storing
shield-reflect: Ring of Spell Turning
water-splash: Ring of Swimming
psychic-waves: Ring of Telekinesis
ram-profile: Ring of the Ram
big-diamond-ring: Ring of Three Wishes
wave-surfer: Ring of Water Walking
skeleton-inside: Ring of X-ray Vision`,
  rod: `
metal-bar: Immovable Rod
vortex: Rod of Absorption
eyestalk: Rod of Alertness
bird-scepter: Rod of Lordly Might
crown: Rod of Rulership
castle: Rod of Security`,
  staff: `
charm: Staff of Charming
fire-iris: Staff of Fire
ice-iris: Staff of Frost
rod-of-asclepius: Staff of Healing
crescent-staff: Staff of Power
thunder-struck: Staff of Striking
flying-beetle: Staff of Swarming Insects
orb-wand: Staff of the Magi
snake-totem: Staff of the Python
tree-branch: Staff of the Woodlands
lightning-storm: Staff of Thunder and Lightning
skull-staff: Staff of Withering`,
  wand: `
wavy-chains: Wand of Binding
eye-target: Wand of Enemy Detection
terror: Wand of Fear
burning-meteor: Wand of Fireballs
lightning-arc: Wand of Lightning Bolts
magic-swirl: Wand of Magic Detection
arrow-cluster: Wand of Magic Missiles
manacles: Wand of Paralysis
frog-prince: Wand of Polymorph
secret-door: Wand of Secrets
spider-web: Wand of Web
lunar-wand: Wand of Wonder`,
  'wondrous-item': `
star-gate: Amulet of the Planes
heart-necklace: Amulet of Health
sight-disabled: Amulet of Proof against Detection and Location
crab: Apparatus of the Crab
jelly-beans: Bag of Beans
carnivore-mouth: Bag of Devouring
bubble-field: Bead of Force
dwarf-face: Belt of Dwarvenkind
elf-ear: Boots of Elvenkind
floating-crystal: Boots of Levitation
sprint: Boots of Speed
jump-across: Boots of Striding and Springing
fur-boot: Boots of the Winterlands
wingfoot: Winged Boots
water-fountain: Bowl of Commanding Water Elementals
archery-target: Bracers of Archery
brasero: Brazier of Commanding Fire Elementals
windchimes: Chime of Opening
incense: Censer of Controlling Air Elementals
flying-flag: Carpet of Flying
fire-ray: Circlet of Blasting
spider-alt: Cloak of Arachnida
two-shadows: Cloak of Displacement
bat-wing: Cloak of the Bat
manta-ray: Cloak of the Manta Ray
cube: Cube of Force
companion-cube: Cubic Gate
crystal-ball: Crystal Ball
pouring-pot: Decanter of Endless Water
powder: Dust of Disappearance; Dust of Dryness; Dust of Sneezing and Choking
ifrit: Efreeti Bottle
bottle-vapors: Eversmoking Bottle
spectacle-lenses: Eyes of Charming; Eyes of Minute Seeing
eagle-head: Eyes of the Eagle
fist: Gauntlets of Ogre Power
shiny-iris: Gem of Seeing
sunbeams: Gem of Brightness
steampunk-goggles: Goggles of Night
magic-hat: Hat of Disguise
headband-knot: Headband of Intellect
sun-radiations: Helm of Brilliance
telepathy: Helm of Telepathy
teleport: Helm of Teleportation
conversation: Helm of Comprehending Languages
guarded-tower: Instant Fortress
crossed-chains: Iron Bands of Binding
soul-vessel: Iron Flask
white-book: Manual of Bodily Health; Manual of Gainful Exercise; Manual of Quickness of Action
rock-golem: Manual of Golems
palette: Marvelous Pigments
medal: Medallion of Thoughts
three-burning-balls: Necklace of Fireballs
prayer-beads: Necklace of Prayer Beads
oyster-pearl: Pearl of Power
hole: Portable Hole
star-swirl: Robe of Stars
gold-scarab: Scarab of Protection
slippers: Slippers of Spider Climbing
gloop: Sovereign Glue
black-hole-bolas: Sphere of Annihilation
stone-sphere: Stone of Controlling Earth Elementals
shamrock: Stone of Good Luck
corked-tube: Universal Solvent
galaxy: Well of Many Worlds
handheld-fan: Wind Fan
angel-wings: Wings of Flying`,
}
