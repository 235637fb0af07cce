import type { Plugin } from 'vite'
import { THEME_CLASS } from '../src/theme.ts'

const OWN = 'function useToken() {'

const SHARED = `
import { transformToken } from '@antdv-next/cssinjs/dist/util/css-variables';
import { token2key } from '@antdv-next/cssinjs/dist/util/index';
const shared = new WeakMap();
function tokensOf(design) {
  const cssVar = { prefix: 'ant', key: '${THEME_CLASS}' };
  const theme = computed(() => design.value.theme || theme_default);
  const tokens = computed(() => {
    const values = getComputedToken({ ...seed_default, ...design.value.token }, design.value.override ?? {}, theme.value);
    const [variables] = transformToken(values, cssVar.key, { ...cssVar, unitless, ignore, preserve });
    return { variables, values: { ...values, _tokenKey: token2key(values, cssVar.prefix) } };
  });
  return [theme, computed(() => tokens.value.values), computed(() => ''), computed(() => tokens.value.variables),
    computed(() => cssVar), computed(() => true)];
}
function useToken() {
  const design = useDesignToken();
  if (design.value.cssVar?.key !== '${THEME_CLASS}') return useOwnToken();
  if (!shared.has(design)) shared.set(design, tokensOf(design));
  return shared.get(design);
}
function useOwnToken() {`

/**
 * Each of the kit's components finds the theme's tokens twice, with some twenty computed values and two watchers each
 * time, and writes them as CSS variables. Ours are on the document's root already (`themeVariables.ts`), so all
 * components share one result. A part of a page with a theme of another key keeps the kit's way.
 */
export function kitTokens(): Plugin {
  return {
    name: 'kit-tokens',
    apply: 'build',
    transform: {
      filter: { id: /antdv-next\/dist\/theme\/useToken\.js/ },
      handler(code) {
        if (!code.includes(OWN)) this.error('The kit has changed how it finds its tokens.')
        return { code: code.replace(OWN, SHARED), map: null }
      },
    },
  }
}
