import js from '@eslint/js'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** The folders of the app from the ground up: each imports only from itself and from those before it. */
const floors = [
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

const order = floors.map((floor, at) => ({
  files: [`app/${floor}/**/*.{ts,vue}`],
  rules: {
    'no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            regex: `^(@|\\.\\.(/\\.\\.)*)/(${[...floors.slice(at + 1), 'main', 'routes'].join('|')})(/|\\.|$)`,
            message: `app/${floor} stands below this folder: raise an event, or let main.ts hand it over.`,
          },
          { regex: 'server/', message: 'The app and its server share only api/.' },
        ],
      },
    ],
  },
}))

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
      'no-restricted-syntax': [
        'error',
        {
          selector: 'SpreadElement > :matches(ObjectExpression, ArrayExpression).argument',
          message: 'Write its members out where they go.',
        },
      ],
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
  ...order,
)
