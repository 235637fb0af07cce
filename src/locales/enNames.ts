export { default as dict } from './en-US/dict'
export { default as menu } from './en-US/menu'
