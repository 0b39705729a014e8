import { expect, test } from "vitest";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { wishForThumbnail } from "./thumbnail-requests";

test("few thumbnails are asked for at a time, the newest first, and none in vain", async () => {
  const answers: (() => void)[] = [];
  const tamwick = fakeTamwick({
    photoThumbnail: ({ key }) =>
      new Promise((resolve, reject) =>
        answers.push(() => (key === "4" ? reject(new Error("no")) : resolve({ url: key }))),
      ),
  });
  Object.assign(globalThis, { window: { tamwick } });
  const told: string[] = [];
  const giveUp = Array.from({ length: 10 }, (_, i) =>
    wishForThumbnail({
      key: `${i + 1}`,
      onPicture: (address) => told.push(address),
      onFailure: () => told.push("failed"),
    }),
  );
  giveUp[1]!(); // under way
  giveUp[8]!(); // not asked for yet
  for (let answer = answers.shift(); answer; answer = answers.shift()) {
    answer();
    await new Promise((task) => setTimeout(task));
  }
  expect(tamwick.requests.map(({ payload }) => payload.key).join(" ")).toBe("1 2 3 4 10 8 7 6 5");
  expect(told.join(" ")).toBe("1 3 failed 10 8 7 6 5");
});
