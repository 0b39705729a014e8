import typescript from "typescript-eslint";
import { folderDirections } from "./scripts/folder-directions.js";

export default typescript.config(
  { ignores: ["build/", "node_modules/", "tests/fixtures/"] },
  {
    files: ["src/**/*.{ts,tsx}", "tests/**/*.{ts,tsx}"],
    extends: [typescript.configs.base],
    plugins: { tamwick: { rules: { "folder-directions": folderDirections } } },
    rules: {
      "tamwick/folder-directions": "error",
      "no-constant-condition": "error",
      "no-debugger": "error",
      "no-dupe-else-if": "error",
      "no-self-compare": "error",
      "no-unreachable": "error",
      "no-var": "error",
      "prefer-const": "error",
      eqeqeq: ["error", "always", { null: "ignore" }],
      "@typescript-eslint/no-explicit-any": "error",
    },
  },
  {
    files: ["src/screens/**/*.tsx"],
    ignores: ["src/screens/look/text-area.tsx", "src/**/*.test.tsx"],
    rules: {
      "no-restricted-syntax": [
        "error",
        {
          selector: "JSXOpeningElement[name.name='textarea']",
          message:
            "Use TextArea of screens/look: the browser keeps the text of others on the disk.",
        },
      ],
    },
  },
);
