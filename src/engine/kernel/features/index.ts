// Every file in or below this folder registers its types of feature.
import.meta.glob(['./**/*.ts', '!**/*.test.ts', '!**/*.test-kit.ts'], { eager: true });
