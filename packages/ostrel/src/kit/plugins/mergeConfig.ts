/*
 * Lays the contributions of a plugin scope over the host's own interface configuration. Renderers,
 * previews and quotes have one winner: plugins are asked first, then the host, then the default.
 * Actions add up instead, with those of plugins at the end. Each builder looks at `scope.active`
 * when called, so a configuration already handed out stops serving plugins once the scope closes.
 */
import type { ImMessage } from '../../engine/recordTypes'
import { buildOrDefault, type KitAction } from '../../policy'
import type { Builder, MessageContext, UIKitConfig } from '../services/config'
import { ignoreFailure, type PluginContribution, type PluginScope } from './scope'

/** The configuration with the scope's contributions; they stop when the scope closes. */
export function pluginUIKitConfig(scope: PluginScope, config: UIKitConfig = {}): UIKitConfig {
  // The registry has done its part and is kept out of the resulting configuration.
  const { pluginRegistry: _registry, ...own } = config
  const { contributions } = scope
  // Runs before anything is returned, so two plugins claiming one type fail here and not while a
  // message is drawn.
  const renderers = collectRenderers(scope)
  const serves = (message: ImMessage) => scope.active && message.sdkStatus !== 'revoked'

  // Asks in the order of the contributions and stops at the first answer. Only undefined passes
  // the question on; null or an empty string would count as an answer.
  function firstOf<T>(ask: (contribution: PluginContribution) => T): T | undefined {
    for (const contribution of contributions) {
      const answer = buildOrDefault(
        () => ask(contribution),
        () => undefined,
      )
      if (answer !== undefined) return answer
    }
    return undefined
  }

  function actionsOf<Context>(ask: (contribution: PluginContribution) => KitAction<Context>[] | undefined) {
    return contributions
      .flatMap((contribution) => ask(contribution) ?? [])
      .map((action) => guarded(scope, action))
  }

  return {
    ...own,
    messageContentBuilder(context, renderDefault) {
      // A plugin's renderer goes before the host's builder for its type; all other types stay with
      // the host.
      const builder = renderers.get(context.message.contentType) ?? own.messageContentBuilder
      // A revoked message gets the default drawing, whatever its type.
      return builder && serves(context.message) ? builder(context, renderDefault) : renderDefault()
    },
    messagePreviewBuilder(message) {
      if (!serves(message)) return undefined
      // An empty preview is turned into undefined, so that the next plugin and then the host are
      // still asked.
      return (
        firstOf((plugin) => plugin.preview?.(message) || undefined) ?? own.messagePreviewBuilder?.(message)
      )
    },
    quoteBuilder(context, renderDefault) {
      if (!serves(context.message)) return renderDefault()
      // The plugin is handed a default that yields nothing, so returning it leaves the quote to
      // the host.
      const quote = firstOf((plugin) => plugin.quote?.(context, () => undefined))
      return quote ?? own.quoteBuilder?.(context, renderDefault) ?? renderDefault()
    },
    featureActionsBuilder(context, defaults) {
      if (!scope.active) return defaults
      // The fallback stands around each plugin separately, so one without a usable answer adds no
      // actions and the others keep theirs.
      const added = actionsOf((plugin) =>
        buildOrDefault(
          () => plugin.featureActions?.[context.surface]?.(context),
          () => [],
        ),
      )
      // The host may replace the defaults altogether; plugin actions are added after its result
      // and cannot be removed by it.
      return [...(own.featureActionsBuilder?.(context, defaults) ?? defaults), ...added]
    },
    messageActionsBuilder(context, defaults) {
      if (!scope.active) return defaults
      const added = actionsOf((plugin) => plugin.messageActions?.(context))
      return [...(own.messageActionsBuilder?.(context, defaults) ?? defaults), ...added]
    },
    composerActionsBuilder(context) {
      if (!scope.active) return []
      const added = actionsOf((plugin) => plugin.composerActions?.(context))
      return [...(own.composerActionsBuilder?.(context) ?? []), ...added]
    },
  }
}

function collectRenderers(scope: PluginScope): Map<string, Builder<MessageContext>> {
  const renderers = new Map<string, Builder<MessageContext>>()
  for (const [type, renderer] of scope.contributions.flatMap((plugin) =>
    Object.entries(plugin.renderers ?? {}),
  )) {
    if (renderers.has(type)) {
      // Closing is only started here, and its failure is ignored so that the conflict is the error
      // the caller sees.
      ignoreFailure(scope.close())
      throw new Error(`plugin_renderer_conflict:${type}`)
    }
    renderers.set(type, renderer)
  }
  return renderers
}

/**
 * Wraps an action so that it neither starts in a closed scope nor hands on a result when the scope
 * closed during the run. What the action did by then is not undone.
 */
function guarded<Context>(scope: PluginScope, action: KitAction<Context>): KitAction<Context> {
  return {
    ...action,
    async run(context) {
      scope.assertActive()
      const result = await action.run(context)
      scope.assertActive()
      return result
    },
  }
}
