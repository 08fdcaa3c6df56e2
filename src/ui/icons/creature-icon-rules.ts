import { iconRules } from './icon-rules.ts'

/** What the name of a creature tells about its emblem. */
export const creatureIconRules = iconRules(`
tiger-head: saber toothed tiger, tiger
saber-toothed-cat-head: saber toothed
cube: gelatinous cube
sea-dragon: dragon turtle
dragon-head: dragon, drake, wyrmling, pseudodragon
wyvern: wyvern
lantern-flame: will o, wisp
spiked-dragon-head: kobold
goblin-head: hobgoblin, bugbear, goblin
orc-head: half orc, orc
ogre: ogre, oni
troll: troll
giant: giant, ettin, titan
cyclops: cyclops
minotaur: minotaur
centaur: centaur
medusa-head: medusa
harpy: harpy
hydra: hydra, chimera
griffin-symbol: griffon, griffin, hippogriff
pegasus: pegasus
unicorn: unicorn
greek-sphinx: sphinx
lizardman: lizardfolk, lizard, troglodyte
gecko: gecko, newt
salamander: salamander
lizard-tongue: basilisk, cockatrice
wolf-head: dire wolf, wolf, worg, warg
werewolf: werewolf, wererat, lycanthrope
bear-head: brown bear, black bear, bear, owlbear
polar-bear: polar bear
lion: lion, manticore
lynx-head: panther, leopard, jaguar
feline: cat, displacer
fox-head: fox
hyena-head: hyena, gnoll
sniffing-dog: jackal
labrador-head: mastiff, dog, hound
rat: giant rat, rat, rats
mouse: mouse
bat: giant bat, bat, bats
badger: badger
ermine: weasel
boar: boar
pig: pig
goat: goat, ram
horse-head: warhorse, riding horse, draft horse, horse, pony, nightmare
donkey: mule, donkey
camel-head: camel
cow: cow, ox, aurochs
stag-head: elk, deer, stag
elephant-head: elephant
mammoth: mammoth
rhinoceros-horn: rhinoceros
gorilla: ape, gorilla
monkey: baboon, monkey
eagle-head: eagle, hawk, falcon
owl: owl
raven: raven, crow
vulture: vulture
parrot-head: parrot
snake: constrictor snake, poisonous snake, snake, naga
cobra: cobra, yuan ti
croc-jaws: crocodile, alligator
frog: giant frog, frog, bullywug
toad-teeth: toad, slaad
turtle: tortoise, turtle
crab: crab, chuul
octopus: octopus
kraken-tentacle: kraken, aboleth
shark-jaws: hunter shark, reef shark, shark
dolphin: dolphin
sperm-whale: whale
seahorse: seahorse
piranha: quipper, piranha
mermaid: merfolk, mermaid, merrow
triton-head: sahuagin, triton
hanging-spider: giant spider, spider, ettercap
spider-face: drider, phase spider
scorpion: scorpion
centipede: centipede, remorhaz
beetle-shell: beetle
wasp-sting: wasp
bee: bee
ant: ant, ankheg
fly: stirge, insects
worm-mouth: purple worm, worm
slime: black pudding, ochre jelly, ooze, slime
carnivorous-plant: shrieker, violet fungus, vine
shambling-mound: shambling mound
mushroom: myconid, fungus
ent-mouth: treant, awakened tree
evil-tree: blight
skeleton: skeleton
shambling-zombie: zombie, ghoul, ghast
mummy-head: mummy
vampire-dracula: vampire
crowned-skull: lich, death knight
spectre: specter, spectre, wraith, wight, shadow
ghost: ghost, banshee
daemon-skull: balor, demon, devil, pit fiend
imp: imp, quasit
devil-mask: succubus
djinn: djinni, genie
ifrit: efreeti, azer
fire-silhouette: fire elemental
water-splash: water elemental
rock-golem: earth elemental, golem, gargoyle, xorn
whirlwind: air elemental, invisible stalker
lamellar: animated armor
winged-sword: flying sword
mimic-chest: mimic
bleeding-eye: beholder
brain-tentacle: mind flayer
fairy: pixie, sprite, dryad
angel-wings: angel, deva, solar, planetar
witch-face: hag, witch
wizard-face: archmage, mage, wizard
cultist: cultist, acolyte
nun-face: priest
robber: bandit, thief, scout
rogue: assassin, spy
black-knight-helm: knight
guards: guard, veteran, soldier
gladius: gladiator
barbarian: berserker, tribal warrior
portrait: noble
person: commoner
dwarf-face: dwarf, duergar
woman-elf-face: drow, elf
t-rex-skull: tyrannosaurus
triceratops-head: triceratops
plesiosaurus: plesiosaurus
pterodactylus: pteranodon
`)
