import js from '@eslint/js'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** Folders from the ground up: each imports only from itself and from those before it. */
const appFloors = [
  'device',
  'i18n',
  'core',
  'ui',
  'account',
  'entries',
  'tasks',
  'posts',
  'operations',
  'analytics',
  'dashboard',
]
const serverFloors = [
  'core',
  'entries',
  'search',
  'user',
  'checklists',
  'tasks',
  'posts',
  'operations',
  'analytics',
  'dashboard',
]

const order = (root, floors, above, others) =>
  floors.map((floor, at) => ({
    files: [`${root}/${floor}/**/*.{ts,vue}`],
    ignores: ['**/*.test.ts', '**/fixture.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^(@|\\.\\.(/\\.\\.)*)/(${[...floors.slice(at + 1), ...above].join('|')})(/|\\.|$)`,
              message: `${root}/${floor} stands below this folder: raise an event, or let what stands above hand it over.`,
            },
            { regex: `${others}/`, message: 'The app and its server share only api/.' },
          ],
        },
      ],
    },
  }))

const spreadLiteral = {
  selector: 'SpreadElement > :matches(ObjectExpression, ArrayExpression).argument',
  message: 'Write its members out where they go.',
}

export default ts.config(
  { ignores: ['dist', 'data', 'node_modules', 'test-results'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    rules: {
      'no-undef': 'off',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      'no-console': 'off',
      'no-restricted-syntax': ['error', spreadLiteral],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', caughtErrors: 'none' }],
      // Layout is the formatter's and the author's affair.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/attributes-order': 'off',
      'vue/first-attribute-linebreak': 'off',
      'vue/require-default-prop': 'off',
      // Screens and services bear the names that the rest of the system knows them by.
      'vue/multi-word-component-names': 'off',
    },
  },
  {
    files: ['app/**/*.{ts,vue}', 'api/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-properties': [
        'error',
        ...[
          ['Map', 'groupBy'],
          ['Object', 'groupBy'],
          ['Promise', 'withResolvers'],
          ['URL', 'canParse'],
        ].map(([object, property]) => ({ object, property, message: 'The oldest phones (iOS 16.4) do without it.' })),
      ],
      'no-restricted-syntax': [
        'error',
        spreadLiteral,
        { selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]', message: 'Phones before iOS 16.4 open nothing with it.' },
      ],
    },
  },
  {
    files: ['app/**/*.vue'],
    ignores: ['app/ui/SignIcon.vue'],
    rules: {
      'vue/no-restricted-syntax': [
        'error',
        {
          selector: 'VElement[name="q-icon"] VAttribute[directive=true][key.argument.name="aria-label"]',
          message: 'The library hides its icons from whoever hears the app: take SignIcon.',
        },
      ],
    },
  },
  ...order('app', appFloors, ['main', 'routes'], 'server'),
  ...order('server', serverFloors, ['main', 'app', 'schema', 'settings', 'hotel', 'demo'], 'app'),
)
