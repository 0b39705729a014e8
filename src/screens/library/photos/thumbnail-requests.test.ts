import { expect, test } from "vitest";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { wishForThumbnail } from "./thumbnail-requests";

test("few thumbnails are asked for at a time, the last in sight first, and none in vain", async () => {
  const answers: (() => void)[] = [];
  const tamwick = fakeTamwick({
    photoThumbnail: ({ key }) =>
      new Promise((resolve, reject) =>
        answers.push(() => (key === "4" ? reject(new Error("no")) : resolve({ url: key }))),
      ),
  });
  Object.assign(globalThis, { window: { tamwick } });
  const told: string[] = [];
  const wish = (key: number) =>
    wishForThumbnail({
      key: `${key}`,
      onPicture: (address) => told.push(address),
      onFailure: () => told.push("failed"),
    });
  const above = [1, 2, 3, 4, 5, 6].map(wish);
  await new Promise((task) => setTimeout(task));
  const below = [7, 8, 9, 10].map(wish);
  above[1]!(); // under way
  below[2]!(); // not asked for yet
  for (let answer = answers.shift(); answer; answer = answers.shift()) {
    answer();
    await new Promise((task) => setTimeout(task));
  }
  expect(tamwick.requests.map(({ payload }) => payload.key).join(" ")).toBe("1 2 3 4 7 8 10 5 6");
  expect(told.join(" ")).toBe("1 3 failed 7 8 10 5 6");
});
