import js from '@eslint/js'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** Folders from the bottom up: each imports only from itself and from those before it. */
const appLayers = [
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
const serverLayers = [
  'core',
  'entries',
  'search',
  'account',
  'checklists',
  'tasks',
  'posts',
  'operations',
  'analytics',
  'dashboard',
]

const layerRules = (root, layers, above, others) =>
  layers.map((layer, at) => ({
    files: [`${root}/${layer}/**/*.{ts,vue}`],
    ignores: ['**/*.test.ts', '**/fixture.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: `^(@|\\.\\.(/\\.\\.)*)/(${[...layers.slice(at + 1), ...above].join('|')})(/|\\.|$)`,
              message: `${root}/${layer} can't import from a higher layer: emit an event, or let the higher layer inject it.`,
            },
            { regex: `${others}/`, message: 'The app and its server share only api/.' },
          ],
        },
      ],
    },
  }))

const spreadLiteral = {
  selector: 'SpreadElement > :matches(ObjectExpression, ArrayExpression).argument',
  message: 'Write the members directly, without a spread.',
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
      // Layout is left to the formatter and the author.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/attributes-order': 'off',
      'vue/first-attribute-linebreak': 'off',
      'vue/require-default-prop': 'off',
      // Names of one word are fine.
      'vue/multi-word-component-names': 'off',
    },
  },
  {
    files: ['server/tasks/changing/*/*.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '^\\.\\./(?!\\.\\.|recipients/)',
              message: 'Notifications import recipients, and neither imports the modules that change tasks.',
            },
          ],
        },
      ],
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
        ].map(([object, property]) => ({
          object,
          property,
          message: 'The oldest supported phones (iOS 16.4) lack it.',
        })),
      ],
      'no-restricted-syntax': [
        'error',
        spreadLiteral,
        {
          selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]',
          message: 'Phones before iOS 16.4 cannot load code with it.',
        },
      ],
    },
  },
  {
    files: ['app/**/*.vue'],
    ignores: ['app/ui/LabelledIcon.vue'],
    rules: {
      'vue/no-restricted-syntax': [
        'error',
        {
          selector: 'VElement[name="q-icon"] VAttribute[directive=true][key.argument.name="aria-label"]',
          message: 'Quasar hides its icons from screen readers: use LabelledIcon.',
        },
      ],
    },
  },
  ...layerRules('app', appLayers, ['main', 'routes'], 'server'),
  ...layerRules('server', serverLayers, ['main', 'app', 'schema', 'settings', 'hotel', 'demo'], 'app'),
)
