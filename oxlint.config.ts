import { defineConfig, type OxlintOverride } from 'oxlint'

/** What browsers keep to secure pages. On a home network, without a certificate, the application works all the same. */
const secureOnly = [
  { object: 'crypto', property: 'randomUUID', message: 'Use randomId of #contract/cryptography.ts.' },
  { object: 'crypto', property: 'subtle', message: 'Use #contract/cryptography.ts.' },
  { object: 'navigator', property: 'locks', message: 'Let a database transaction guard what windows share.' },
]

/** Where a browser blocks a site's data, naming them is a fault already. */
const kept = ['localStorage', 'sessionStorage'].map((name) => ({
  name,
  checkGlobalObject: true,
  message: 'Use #platform/device-values.ts.',
}))

/** What the type check can't tell from what every browser has. */
const newer = { object: 'URL', property: 'parse', message: 'Use parseUrl of #contract/parse-url.ts.' }

/** It orders by the device's own language, and "Item 104" before "Item 20". */
const ordered = { property: 'localeCompare', message: 'Use compareNames of #model/base/compare-names.ts.' }

/** They give up after a second, which a busy machine may well need. */
const hasty = ['waitFor', 'waitUntil'].map((property) => ({
  object: 'vi',
  property,
  message: 'Use expect.poll, or waitFor of the testing library for screens.',
}))

/** Without a `value`, an option has its text for one, which browsers that translate the page change. */
const ownControls = [
  { element: 'select', message: 'Use Select of #ui/controls/select.tsx.' },
  { element: 'option', message: 'Use Select of #ui/controls/select.tsx, or Suggestions for a text field.' },
  { element: 'form', message: 'Use Form of #ui/controls/form.tsx, which stays on its page.' },
]

const sonner = {
  name: 'sonner',
  allowTypeImports: true,
  message: 'Use toast of #platform/toasts.ts: the first screen does without the library.',
}

/** Forms keep what is typed with `useDraft`. These have something else at stake, or a keeper of their own. */
const draftGuard = {
  name: '#shell/drafts/use-draft-guard.ts',
  importNames: ['useDraftGuard'],
  message: 'Use useDraft, which keeps what is typed when a phone drops the page.',
}
const noForms = [
  'src/account/recovery-key-panel.tsx',
  'src/encounters/workspace/encounter-editor.tsx',
  'src/party/sheet/play-sheet.tsx',
  'src/tabletop/encounter/map-combat-workspace.tsx',
  'src/tabletop/tools/tool-overlay.tsx',
  'src/tabletop/travel/use-route-planner.ts',
]

const lazyAlone = {
  name: 'react',
  importNames: ['lazy'],
  message: 'Use lazyPart of #ui/lazy-part.tsx: where the line breaks, only the part is missing, not its screen.',
}

/** What no page imports. */
const forPages = (...paths: object[]): OxlintOverride['rules'] => ({
  'eslint/no-restricted-imports': [
    'error',
    {
      paths: [immer, sonner, lazyAlone, ...paths],
      patterns: [
        {
          group: ['#contract/operation.ts', '#contract/server-functions.ts', '#contract/accounts/*'],
          allowTypeImports: true,
          message: 'Pages need only its types: the schemas would join the first script.',
        },
      ],
    },
  ],
})

const immer = { name: 'immer', message: 'Import drafts from #model/base/draft.ts, which sets them up first.' }

/** Nobody knows beforehand how long it takes. */
const workOnCampaigns = [
  ['#model/engine/apply-command.ts'],
  ['#model/engine/apply-commands.ts'],
  ['#model/engine/award-encounter.ts', 'awardEncounter', 'awardEncounterXp'],
  ['#model/checks/validate-table.ts'],
  ['#model/view/player-view.ts'],
  ['#model/rules/journal/extract-session.ts'],
  ['#model/rules/treasure/fairness/loot-tally.ts', 'sessionTallies'],
  ['#model/commands/money/recorded-lines.ts', 'learnLines'],
].map(([name = '', ...importNames]) => ({
  name,
  ...(importNames.length > 0 && { importNames }),
  message: 'Import it from server/campaign-work.ts, which ends what takes too long.',
}))

/** Nothing else does the same in every browser. */
const stillNeeded = ['createElement', 'execCommand', 'keyCode']

export default defineConfig({
  plugins: ['typescript', 'import', 'react', 'jsx-a11y', 'unicorn', 'oxc'],
  jsPlugins: [
    './tools/counted-words.ts',
    './tools/import-order.ts',
    './tools/money-rules.ts',
    './tools/passed-time.ts',
    './tools/polled-pages.ts',
  ],
  options: { typeAware: true },
  categories: { correctness: 'error' },
  ignorePatterns: ['**/*.gen.ts'],
  rules: {
    'house/import-order': 'error',
    'money/one-reader': 'error',
    'import/no-cycle': 'error',
    'typescript/no-floating-promises': 'error',
    'typescript/no-misused-promises': ['error', { checksVoidReturn: { attributes: false } }],
    // The build leaves out what the validator calls deprecated (`tools/few-files.ts`).
    'typescript/no-deprecated': ['error', { allow: [{ from: 'lib', name: stillNeeded }] }],
    'typescript/no-explicit-any': 'error',
    'typescript/no-non-null-assertion': 'error',
    'typescript/consistent-type-imports': 'error',
    'typescript/no-import-type-side-effects': 'error',
    'typescript/switch-exhaustiveness-check': ['error', { considerDefaultExhaustiveForUnions: true }],
    'react/rules-of-hooks': 'error',
    'react/forbid-elements': ['error', { forbid: ownControls }],
    'react/exhaustive-deps': 'error',
    'eslint/eqeqeq': 'error',
    'eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true }],
    'eslint/no-console': 'error',
    'eslint/no-restricted-properties': ['error', ...secureOnly, newer, ordered, ...hasty],
    'eslint/no-restricted-imports': ['error', { paths: [immer] }],
    // Sorting texts by code unit is what we want where no order is given.
    'typescript/require-array-sort-compare': 'off',
    // <output> is no good home for a screen that loads.
    'jsx-a11y/prefer-tag-over-role': 'off',
    // Safari knows it: what stands in it is read as one.
    'jsx-a11y/aria-role': ['error', { allowedInvalidRoles: ['text'] }],
    // Classes and ids given through a component of ours are out of this rule's sight.
    'jsx-a11y/label-has-associated-control': 'off',
  },
  overrides: [
    {
      files: ['src/model/**'],
      rules: {
        'eslint/no-restricted-imports': [
          'error',
          {
            paths: [
              immer,
              { name: 'zod', message: 'Import z from #model/base/schema.ts, which sets it up first.' },
              { name: 'react', message: 'The model knows no screen.' },
            ],
          },
        ],
        'eslint/no-restricted-properties': [
          'error',
          ...secureOnly,
          ordered,
          ...hasty,
          {
            object: 'Math',
            property: 'random',
            message: 'Take the roll source as an argument: server and device must agree.',
          },
        ],
      },
    },
    {
      files: ['src/**'],
      excludeFiles: ['src/model/**', 'src/contract/**', 'src/ui/messages/**'],
      rules: forPages(draftGuard),
    },
    { files: noForms, rules: forPages() },
    {
      // What users read and pay, and what their browser may keep to itself.
      files: ['src/**', 'server/**'],
      excludeFiles: ['**/testing/**', '**/*.test.*'],
      rules: {
        'words/counted': 'error',
        'money/exact': 'error',
        'eslint/no-restricted-globals': ['error', ...kept],
      },
    },
    // A server also compares dates that it has stored.
    { files: ['src/**'], excludeFiles: ['**/testing/**', '**/*.test.*'], rules: { 'time/passed': 'error' } },
    {
      // Forms, and what reads them.
      files: ['src/**'],
      excludeFiles: ['src/model/**', '**/*.test.*'],
      rules: { 'money/typed-numbers': 'error' },
    },
    {
      files: ['src/model/base/{schema,draft,frozen}.ts', 'src/ui/lazy-part.tsx'],
      rules: { 'eslint/no-restricted-imports': 'off' },
    },
    {
      // The readers themselves, and what reads printed numbers that are no money.
      files: [
        'src/model/base/money/read-{money,number}.ts',
        'src/model/rules/worth/value-equipment.ts',
        'src/model/rules/characters/experience.ts',
        'src/encounters/builder/parse-statblock.ts',
      ],
      rules: { 'money/one-reader': 'off' },
    },
    {
      // Experience and renown are no money, and what a period's interest leaves below a copper is kept there.
      files: [
        'src/model/rules/encounters/**',
        'src/model/commands/factions/standing.ts',
        'src/model/rules/finance/settle-loan.ts',
      ],
      rules: { 'money/exact': 'off' },
    },
    {
      files: ['src/ui/controls/{form,select,suggestions}.tsx', 'src/ui/**/*.test.tsx'],
      rules: { 'react/forbid-elements': 'off' },
    },
    { files: ['src/contract/cryptography.ts'], rules: { 'eslint/no-restricted-properties': 'off' } },
    { files: ['server/**', 'scripts/**', 'bench/**', 'journeys/**', 'tools/**'], rules: { 'no-console': 'off' } },
    { files: ['journeys/**'], rules: { 'pages/polled': 'error' } },
    {
      files: ['server/**'],
      excludeFiles: ['server/campaign-work.ts', 'server/testing/**', '**/*.test.ts'],
      rules: { 'eslint/no-restricted-imports': ['error', { paths: [immer, ...workOnCampaigns] }] },
    },
  ],
})
