/*
 * Lints the whole repository with one flat config, in which a later entry overrides the same rule
 * of an earlier one wherever their files overlap. General rule sets come first, then exceptions by
 * file type, then the layer borders built by `closed`, and Prettier's entry comes last so that it
 * can switch off formatting rules turned on above it.
 */
import js from '@eslint/js'
import { defineConfig, globalIgnores } from 'eslint/config'
import prettier from 'eslint-config-prettier'
import importOrder from 'eslint-plugin-simple-import-sort'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

/** Forbids imports that would cross the layers. The last entry that names a file counts alone, so it lists them all. */
const closed = (files, ...patterns) => ({
  files,
  rules: { '@typescript-eslint/no-restricted-imports': ['error', { patterns }] },
})

const NOT_FOR_THE_HOST = {
  group: ['**/local/**', '**/renderer/**', '@shared/**', '**/shared/src/**', 'vue', 'vue-router'],
  message: 'the host knows neither the window’s code nor the local neighbours',
}

export default defineConfig(
  globalIgnores(['dist', '.cache']),
  js.configs.recommended,
  ts.configs.recommendedTypeChecked,
  vue.configs['flat/recommended'],
  {
    languageOptions: {
      parserOptions: {
        project: ['./tsconfig.web.json', './tsconfig.node.json', './tsconfig.scripts.json'],
        extraFileExtensions: ['.vue'],
      },
    },
  },
  {
    plugins: { importOrder },
    rules: {
      // What comes from Node and npm, then the window's own by alias, then the neighbours of the file.
      'importOrder/imports': [
        'error',
        { groups: [['^\\u0000', '^node:', '^@?\\w', '^@/', '^@shared/', '^\\.']] },
      ],
    },
  },
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
    rules: {
      'no-undef': 'off',
      'vue/no-v-html': 'error',
      'vue/no-bare-strings-in-template': 'error',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
    },
  },
  {
    files: ['**/*.ts'],
    rules: { 'no-undef': 'off' },
  },
  {
    files: ['**/*.test.ts', 'test/**/*.ts'],
    rules: {
      '@typescript-eslint/unbound-method': 'off',
      '@typescript-eslint/no-unsafe-assignment': 'off',
      '@typescript-eslint/no-unsafe-member-access': 'off',
    },
  },
  closed(['shared/src/**'], {
    group: ['**/src/renderer/**', '@/**', '**/src/main/**', '**/local/**', 'node:*'],
    message: 'shared/ knows no host and no renderer',
  }),
  closed(['src/renderer/**'], {
    group: ['**/main/**', '**/local/**', 'node:*'],
    message: 'the renderer reaches the host through window.desktop',
  }),
  closed(['src/main/**', 'src/bridge/**'], NOT_FOR_THE_HOST),
  closed(['src/main/shell/*.ts'], NOT_FOR_THE_HOST, {
    regex: '^\\.\\./(?!\\.\\./(bridge/|version$))',
    message: 'the shell knows nothing of the host’s logic',
  }),
  {
    files: ['**/*.{js,mjs}'],
    extends: [ts.configs.disableTypeChecked],
    // tsconfig.scripts.json checks them, names included.
    rules: { 'no-undef': 'off' },
  },
  prettier,
)
