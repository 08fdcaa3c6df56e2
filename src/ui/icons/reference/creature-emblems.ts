/** By type: an emblem and the creatures that it stands for. All others have theirs from a word in their name. */
export const creatureEmblems = {
  aberration: `
sea-creature: Aboleth
manta-ray: Cloaker
gluttonous-smile: Gibbering Mouther
curled-tentacle: Otyugh`,
  beast: `
stegosaurus-scales: Ankylosaurus
long-legged-spider: Giant Wolf Spider
flying-beetle: Giant Fire Beetle
squirrel: Giant Weasel
lizard-tongue: Giant Lizard
ostrich: Axe Beak`,
  celestial: `
feathered-wing: Couatl
ophanim: Solar
pegasus: Pegasus`,
  construct: `
imp: Homunculus
metal-golem-head: Iron Golem; Shield Guardian
animal-hide: Flesh Golem
flying-flag: Rug of Smothering`,
  elemental: `
dust-cloud: Dust Mephit
ice-cube: Ice Mephit
lava: Magma Mephit
steam: Steam Mephit
fire-silhouette: Magmin
dripping-stone: Xorn`,
  fey: `
goat: Satyr
sniffing-dog: Blink Dog`,
  fiend: `
vulture: Vrock
frog: Hezrou
boar: Nalfeshnee
crab-claw: Glabrezu
snake-spiral: Marilith
goo-skull: Dretch
gooey-daemon: Lemure
evil-wings: Erinyes
barbed-coil: Barbed Devil
beard: Bearded Devil
bone-gnawer: Bone Devil
crossed-chains: Chain Devil
horned-helm: Horned Devil
icicles-aura: Ice Devil
tiger-head: Rakshasa
burning-skull: Nightmare; Hell Hound`,
  humanoid: `
caveman: Grimlock
cultist: Cult Fanatic
bad-gnome: Deep Gnome
brute: Thug
boar: Wereboar
tiger-head: Weretiger
bear-head: Werebear
tree-face: Druid`,
  monstrosity: `
armadillo: Bulette
greek-sphinx: Androsphinx; Gynosphinx
horned-reptile: Behir
condor-emblem: Roc
octopus: Darkmantle
duality-mask: Doppelganger
bull: Gorgon
worm-mouth: Grick
greek-sphinx: Lamia
stalactites: Roper
long-antennae-bug: Rust Monster
dinosaur-rex: Tarrasque
rooster: Cockatrice`,
  plant: `
berry-bush: Awakened Shrub`,
  undead: `
floating-ghost: Will-o’-Wisp
shadow-follower: Shadow`,
}
