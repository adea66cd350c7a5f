export {}

declare module 'vue' {
  /** Every component with one root element passes these on to it. */
  interface AllowedComponentProps {
    role?: string
    tabindex?: number | string
  }
  /** Vue's types don't know it yet. */
  interface HTMLAttributes {
    popover?: 'auto' | 'manual' | 'hint'
  }
}
