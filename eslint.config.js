import js from '@eslint/js';
import ts from 'typescript-eslint';

/** Which way imports may point: rules know nothing of what uses them. */
const mayNotImport = (files, folders, message, allowTypeImports = false) => ({
  files,
  ignores: ['**/*.test.ts'],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      { patterns: folders.map((folder) => ({ regex: `\\.\\./${folder}/`, message, allowTypeImports })) },
    ],
  },
});

/** Each folder knows those before it alone. The types in bridge/ may name everybody, and everybody may name them. */
const ORDER = [
  'core', 'files', 'jobs', 'net', 'platform', 'project', 'film', 'providers', 'llm', 'settings', 'shell', 'accounts', 'library',
  'intake', 'ai', 'render', 'generation', 'edits', 'agent', 'mcp', 'src',
];
/** What is pure, and may be used on both sides. */
const SHARED = ['core', 'project', 'film', 'ai', 'edits'];
const MAIN_SIDE = ORDER.filter((folder) => !SHARED.includes(folder) && folder !== 'src');
/** Rules that pages apply too: cutting a script into scenes, telling files apart, what a model can do, how a film runs, what a shot remembers, and what is narrated. */
const PAGES_MAY = {
  intake: '(?!/script/script-chunker\\.)',
  llm: '(?!/claudeModels\\.)',
  providers: '(?!/(model(s|Choice)|sizes)\\.)',
  generation: '(?!/(shotGen/(history|orders)|voices/screenplay)\\.)',
  render: '(?!/(cutItems|joins|timelineSpine|subtitles/cues|filters/envelopes)\\.)',
};
/** Each is a page's own. What two of them need lies in common/. */
const PAGES = ['board', 'create', 'login', 'projects', 'whatsNew'];
const PAGES_MAY_NOT = [...MAIN_SIDE.map((folder) => folder + (PAGES_MAY[folder] ?? '')), ...PAGES];

export default ts.config(
  { ignores: ['dist/', 'node_modules/'] },
  js.configs.recommended,
  ...ts.configs.recommendedTypeChecked,
  {
    languageOptions: { parserOptions: { project: ['tsconfig.json', 'app/src/tsconfig.json', 'test/tsconfig.json'], tsconfigRootDir: import.meta.dirname } },
    rules: {
      'no-restricted-syntax': [
        'error',
        { selector: 'ClassDeclaration, ClassExpression', message: 'Plain functions and records, no classes.' },
      ],
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      'prefer-const': 'error',
      '@typescript-eslint/consistent-type-imports': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      // A handler may be declared async for its callers' sake alone.
      '@typescript-eslint/require-await': 'off',
      // Without classes there is no `this` to lose.
      '@typescript-eslint/unbound-method': 'off',
      '@typescript-eslint/restrict-template-expressions': ['error', { allowNumber: true, allowBoolean: true }],
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: { arguments: false, attributes: false } }],
    },
  },
  {
    files: ['**/*.test.ts', 'test/**/*.ts'],
    // node:test's functions answer promises that its runner awaits.
    rules: { '@typescript-eslint/no-floating-promises': ['error', { allowForKnownSafeCalls: [{ from: 'package', name: ['test', 'it', 'describe', 'suite', 'before', 'after', 'beforeEach', 'afterEach'], package: 'node:test' }] }] },
  },
  ...ORDER.slice(0, -1).map((folder, place) =>
    mayNotImport([`app/${folder}/**/*.ts`], ORDER.slice(place + 1), `${folder} knows nothing of what uses it.`),
  ),
  mayNotImport(['app/film/**/*.ts'], ORDER.filter((folder) => !['core', 'project', 'film'].includes(folder)), 'The rules of film are pure.'),
  mayNotImport(['app/src/**/*.ts'], PAGES_MAY_NOT, 'Pages reach the main process through the bridge only, and share what lies in common/.', true),
  {
    files: ['**/*.js', '**/*.mjs', '**/*.cjs'],
    ...ts.configs.disableTypeChecked,
    languageOptions: { ...ts.configs.disableTypeChecked.languageOptions, globals: { process: 'readonly', console: 'readonly', URL: 'readonly', setTimeout: 'readonly', performance: 'readonly' } },
  },
  { files: ['**/*.cjs'], languageOptions: { globals: { require: 'readonly' } }, rules: { '@typescript-eslint/no-require-imports': 'off' } },
);
