/** By school: an emblem and the spells that it stands for. */
export const spellEmblems = {
  abjuration: `
health-increase: Aid
ringing-alarm: Alarm
bubble-field: Antilife Shell
interdiction: Antimagic Field
padlock: Arcane Lock
heart-inside: Aura of Life
exit-door: Banishment
candlebright: Beacon of Hope
cancel: Counterspell
heart-shield: Death Ward
sun-priest: Dispel Evil and Good
broken-ribbon: Dispel Magic
temple-gate: Forbiddance
unlocking: Freedom of Movement
energy-shield: Globe of Invulnerability
rune-stone: Glyph of Warding
rod-of-asclepius: Greater Restoration
guarded-tower: Guards and Wards
spiked-halo: Holy Aura
imprisoned: Imprisonment
remedy: Lesser Restoration
chest-armor: Mage Armor
pentacle: Magic Circle
brain: Mind Blank
sight-disabled: Nondetection
footsteps: Pass without Trace
crossed-chains: Planar Binding
heart-plus: Power Word Heal
rainbow-star: Prismatic Wall
closed-doors: Private Sanctum
fire-shield: Protection from Energy
templar-shield: Protection from Evil and Good
acid-shield: Protection from Poison
breaking-chain: Remove Curse
shield-reflect: Resistance
church: Sanctuary
magic-shield: Shield
winged-shield: Shield of Faith
stone-sphere: Stoneskin
triquetra: Symbol
linked-rings: Warding Bond`,
  conjuration: `
acid: Acid Splash
kraken-tentacle: Black Tentacles
lightning-storm: Call Lightning
poison-gas: Cloudkill
beast-eye: Conjure Animals
angel-wings: Conjure Celestial
flame-spin: Conjure Elemental
fairy-wings: Conjure Fey
frostfire: Conjure Minor Elementals
ent-mouth: Conjure Woodland Beings
bread: Create Food and Water
door: Demiplane
portal: Dimension Door
vine-whip: Ensnaring Strike
vines: Entangle
sniffing-dog: Faithful Hound
owl: Find Familiar
horse-head: Find Steed
fireball: Flaming Sphere
metal-disc: Floating Disk
fog: Fog Cloud
magic-gate: Gate
oily-spiral: Grease
sword-altar: Guardian of Faith
table: Heroes’ Feast
ice-bomb: Ice Knife
wildfires: Incendiary Cloud
flying-beetle: Insect Plague
hand-grip: Instant Summons
magic-palm: Mage Hand
castle: Magnificent Mansion
maze: Maze
teleport: Misty Step
ophanim: Planar Ally
star-gate: Plane Shift
poison-cloud: Poison Spray
small-fire: Produce Flame
locked-chest: Secret Chest
snowing: Sleet Storm
ghost-ally: Spirit Guardians
bad-breath: Stinking Cloud
heavy-lightning: Storm of Vengeance
spiked-dragon-head: Summon Dragon
telefrag: Teleport
transportation-rings: Teleportation Circle
tree-roots: Transport via Plants
tree-door: Tree Stride
big-wave: Tsunami
invisible: Unseen Servant
thorny-vine: Wall of Thorns
spider-web: Web
magic-lamp: Wish
return-arrow: Word of Recall`,
  divination: `
all-seeing-eye: Arcane Eye
rolling-dices: Augury
extra-lucid: Clairvoyance
prayer: Commune
oak: Commune with Nature
conversation: Comprehend Languages
galaxy: Contact Other Plane
evil-eyes: Detect Evil and Good
magic-swirl: Detect Magic
death-skull: Detect Poison and Disease
thought-bubble: Detect Thoughts
tarot-02-the-high-priestess: Divination
path-distance: Find the Path
wolf-trap: Find Traps
third-eye: Foresight
north-star-shuriken: Guidance
on-target: Hunter’s Mark
magnifying-glass: Identify
book-pile: Legend Lore
paw-print: Locate Animals or Plants
footprint: Locate Creature
compass: Locate Object
brainstorm: Mind Spike
crystal-ball: Scrying
invisible-face: See Invisibility
parrot-head: Speak with Animals
telepathy: Telepathic Bond
tongue: Tongues
eye-of-horus: True Seeing
crosshair: True Strike`,
  enchantment: `
rabbit: Animal Friendship
dove: Animal Messenger
magnet: Antipathy/Sympathy
cursed-star: Bane
brain-leak: Befuddlement
holy-grail: Bless
meditation: Calm Emotions
smitten: Charm Monster
charm: Charm Person
public-speaker: Command
puppet: Compulsion
uncertainty: Confusion
sound-waves: Dissonant Whispers
bear-head: Dominate Beast
gooey-daemon: Dominate Monster
crowned-skull: Dominate Person
pianist: Enthrall
brain-dump: Feeblemind
contract: Geas
lion: Heroism
hexes: Hex
imp-laugh: Hideous Laughter
wavy-chains: Hold Monster
manacles: Hold Person
ballerina-shoes: Irresistible Dance
discussion: Mass Suggestion
eyedropper: Modify Memory
skull-crack: Power Word Kill
knocked-out-stars: Power Word Stun
night-sleep: Sleep
convince: Suggestion
liar: Vicious Mockery
scales: Zone of Truth`,
  evocation: `
chemical-arrow: Acid Arrow
hand: Arcane Hand
energy-sword: Arcane Sword
sword-brandish: Branding Smite
fire-wave: Burning Hands
chain-lightning: Chain Lightning
orb-direction: Chromatic Orb
ice-spell-cast: Cone of Cold
torch: Continual Flame
healing: Cure Wounds
sparkles: Dancing Lights
moon: Darkness
sun: Daylight
burning-round-shot: Delayed Blast Fireball
winged-sword: Divine Favor
hand-of-god: Divine Smite
angel-outfit: Divine Word
earth-crack: Earthquake
bolt-spell-cast: Eldritch Blast
fairy: Faerie Fire
fire-dash: Fire Bolt
fire-ring: Fire Shield
celebration-fire: Fire Storm
burning-meteor: Fireball
flaming-trident: Flame Blade
pyre: Flame Strike
cage: Forcecage
frozen-orb: Freezing Sphere
sun-spear: Guiding Bolt
wind-slap: Gust of Wind
holy-oak: Hallow
health-normal: Heal
love-song: Healing Word
burning-skull: Hellish Rebuke
icicles-aura: Ice Storm
lantern-flame: Light
lightning-arc: Lightning Bolt
arrow-cluster: Magic Missile
hearts: Mass Cure Wounds
sun-radiations: Mass Heal
healing-shield: Mass Healing Word
meteor-impact: Meteor Swarm
moon-orbit: Moonbeam
prayer-beads: Prayer of Healing
prism: Prismatic Spray
ice-bolt: Ray of Frost
glass-ball: Resilient Sphere
candle-flame: Sacred Flame
fire-ray: Scorching Ray
flaming-claw: Searing Smite
envelope: Sending
shattered-glass: Shatter
shining-sword: Shining Smite
electric: Shocking Grasp
explosion-rays: Sorcerous Burst
spinning-sword: Spiritual Weapon
star-swirl: Starry Wisp
sunbeams: Sunbeam
bright-explosion: Sunburst
sonic-boom: Thunderwave
igloo: Tiny Hut
acid-blob: Vitriolic Sphere
flame-tunnel: Wall of Fire
crenulated-shield: Wall of Force
icicles-fence: Wall of Ice
stone-wall: Wall of Stone
windy-stripes: Wind Wall`,
  illusion: `
aura: Arcanist’s Magic Aura
body-swapping: Blur
palette: Color Spray
cubes: Creation
domino-mask: Disguise Self
dream-catcher: Dream
terror: Fear
hidden: Greater Invisibility
desert: Hallucinatory Terrain
divided-spiral: Hypnotic Pattern
scroll-quill: Illusory Script
cloak: Invisibility
lips: Magic Mouth
theater-curtains: Major Image
drama-masks: Minor Illusion
oasis: Mirage Arcane
mirror-mirror: Mirror Image
misdirection: Mislead
haunting: Phantasmal Force
spectre: Phantasmal Killer
cavalry: Phantom Steed
clockwork: Programmed Illusion
two-shadows: Project Image
double-face-mask: Seeming
silence: Silence
portrait: Silent Image
snowman: Simulacrum
screaming: Weird`,
  necromancy: `
raise-skeleton: Animate Dead
inner-self: Astral Projection
voodoo-doll: Bestow Curse
dead-wood: Blight
blindfold: Blindness/Deafness
skeletal-hand: Chill Touch
triple-skulls: Circle of Death
doubled: Clone
virus: Contagion
raise-zombie: Create Undead
bleeding-eye: Eyebite
half-heart: False Life
coffin: Feign Death
smoking-finger: Finger of Death
grave-flowers: Gentle Repose
internal-injury: Harm
bleeding-wound: Inflict Wounds
soul-vessel: Magic Jar
tired-eye: Ray of Enfeeblement
vomiting: Ray of Sickness
tombstone: Raise Dead
ankh: Resurrection
heart-beats: Revivify
arm-bandage: Spare the Dying
skull-mask: Speak with Dead
egyptian-bird: True Resurrection
neck-bite: Vampiric Touch`,
  transmutation: `
body-balance: Alter Self
stag-head: Animal Shapes
flying-dagger: Animate Objects
tree-face: Awaken
birch-trees: Barkskin
dodging: Blink
waves: Control Water
sun-cloud: Control Weather
water-drop: Create or Destroy Water
night-vision: Darkvision
disintegrate: Disintegrate
dragon-breath: Dragon’s Breath
seedling: Druidcraft
triorb: Elementalism
biceps: Enhance Ability
resize: Enlarge/Reduce
floating-ghost: Etherealness
run: Expeditious Retreat
crafting: Fabricate
feather: Feather Fall
medusa-head: Flesh to Stone
feathered-wing: Fly
dust-cloud: Gaseous Form
ant: Giant Insect
talk: Glibness
berries-bowl: Goodberry
stopwatch: Haste
hot-surface: Heat Metal
jump-across: Jump
padlock-open: Knock
floating-crystal: Levitate
boots: Longstrider
rune-sword: Magic Weapon
stone-block: Meld into Stone
sewing-needle: Mending
shouting: Message
groundbreaker: Move Earth
secret-door: Passwall
high-grass: Plant Growth
frog-prince: Polymorph
magic-hat: Prestidigitation
water-recycling: Purify Food and Drink
regeneration: Regenerate
butterfly: Reincarnate
gravitation: Reverse Gravity
rope-coil: Rope Trick
locked-box: Sequester
werewolf: Shapechange
wood-club: Shillelagh
snail: Slow
sunflower: Speak with Plants
hanging-spider: Spider Climb
spikes: Spike Growth
stone-crafting: Stone Shape
psychic-waves: Telekinesis
thunder-struck: Thaumaturgy
hourglass: Time Stop
transform: True Polymorph
bubbles: Water Breathing
wave-surfer: Water Walk
whirlwind: Wind Walk`,
}

/** The newer edition puts these into another school. */
export const schoolsOf2024 = {
  abjuration: [
    'Cure Wounds',
    'Heal',
    'Healing Word',
    'Mass Cure Wounds',
    'Mass Heal',
    'Mass Healing Word',
    'Prayer of Healing',
  ],
  necromancy: ['Poison Spray'],
  transmutation: ['Divine Favor'],
}
