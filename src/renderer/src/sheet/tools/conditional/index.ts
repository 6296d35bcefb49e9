// Conditional formatting on screen: its menu, the quick rules, the rule dialog and the rules manager.

export { ConditionalMenu } from './ConditionalMenu'
export { CONDITIONAL_BRIDGE, CONDITIONAL_COMMANDS } from './commands'
export { RULES_MANAGER } from './ManageRulesDialog'
export { RULE_DIALOG } from './RuleDialog'
